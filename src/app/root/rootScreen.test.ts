import { afterEach, expect, it, vi } from 'vitest'
import { chooseRootScreen } from './rootScreen.ts'

afterEach(() => vi.unstubAllGlobals())

const nobody = { isLoading: false, isSignedIn: false, hasEntered: false }
it.each([
  ['editor', nobody, {}],
  ['waiting', { ...nobody, isLoading: true }, { requiresSignIn: true }],
  ['editor', { ...nobody, isLoading: true }, {}],
  ['sign-in', { ...nobody, hasEntered: true }, { requiresSignIn: true }],
  ['editor', { ...nobody, isSignedIn: true }, { requiresSignIn: true }],
  ['locked', { ...nobody, wasOpen: true }, { requiresSignIn: true }],
  ['editor', { ...nobody, wasOpen: true, isLoading: true }, { requiresSignIn: true }],
  ['editor', { ...nobody, wasOpen: true, isShowing: true }, { requiresSignIn: true }],
  // Who comes by the web may look around before signing in.
  ['landing', nobody, { requiresSignIn: true, isForWeb: true }],
  ['editor', { ...nobody, hasEntered: true }, { isForWeb: true }],
  ['editor', { ...nobody, isSignedIn: true }, { isForWeb: true }],
] as const)('shows the %s screen to %j in %j', (screen, facts, flags) => {
  expect(chooseRootScreen(facts, { requiresSignIn: false, isForWeb: false, ...flags })).toBe(screen)
})

it('never greets a person who has installed the program', () => {
  vi.stubGlobal('desktopAPI', { isDesktopHost: true })
  expect(chooseRootScreen(nobody, { requiresSignIn: false, isForWeb: true })).toBe('editor')
})
