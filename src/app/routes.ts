import type { ComponentType } from 'react'

interface Route {
  matches(path: string, fragment: string): boolean
  /** Imported only when the address asks for it: an output window must not load the editor. */
  load: () => Promise<ComponentType>
}

/** Tested from top to bottom; the editor takes what is left. */
const routes: Route[] = [
  {
    matches: (path) => path === '/auth/dropbox/callback',
    load: async () => (await import('./signIn/DropboxAuthCallbackPage.tsx')).DropboxAuthCallbackPage,
  },
  {
    matches: (path) => path === '/auth/google/callback',
    load: async () => (await import('./signIn/GoogleAuthCallbackPage.tsx')).GoogleAuthCallbackPage,
  },
  {
    matches: (_path, fragment) => fragment === '#recording-replay',
    load: async () => (await import('./replay/RecordingReplayViewer.tsx')).RecordingReplayViewer,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#render-worker'),
    load: async () => (await import('../exports/renderApi/index.ts')).RenderWorkerPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#/frame-hub'),
    load: async () => (await import('../presenting/pages/experiments/FrameHubPage.tsx')).FrameHubPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#/frame-output'),
    load: async () => (await import('../presenting/pages/experiments/FrameOutputPage.tsx')).FrameOutputPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#/guest-harness?'),
    load: async () => (await import('../presenting/pages/experiments/GuestHarnessPages.tsx')).GuestHarnessPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#/guest-output-harness?'),
    load: async () => (await import('../presenting/pages/experiments/GuestHarnessPages.tsx')).GuestOutputHarnessPage,
  },
  {
    matches: (_path, fragment) => fragment === '#/spike-video-filter',
    load: async () => (await import('../presenting/pages/experiments/VideoFilterPage.tsx')).VideoFilterPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#orvane-popout'),
    load: async () => (await import('../presenting/pages/OutputPopoutPage.tsx')).OutputPopoutPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#guest-hub'),
    load: async () => (await import('../presenting/pages/guestHub/GuestHubPage.tsx')).GuestHubPage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#crowd-game'),
    load: async () => (await import('../presenting/pages/CrowdGamePage.tsx')).CrowdGamePage,
  },
  {
    matches: (_path, fragment) => fragment.startsWith('#orvane-mosaic'),
    load: async () => (await import('../presenting/pages/OutputMosaicPage.tsx')).OutputMosaicPage,
  },
]

const editor = async () => (await import('./EditorPage.tsx')).EditorPage

export const findPage = (path: string, fragment: string): (() => Promise<ComponentType>) =>
  routes.find((route) => route.matches(path, fragment))?.load ?? editor
