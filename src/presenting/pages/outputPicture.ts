import { useLayoutEffect } from 'react'
import { readPageSettings } from '../../../bridge/pageSettings.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { loadBundledFonts, registerEmbeddedFontFace } from '../../services/fonts/fontReadiness.ts'
import { borrowFaces, type LentFace } from '../../services/fonts/lentFonts.ts'
import { followCardTicks } from '../output/cardTicks.ts'
import { lastRecoveryEvent, onRecoveryEvent } from '../output/deviceRecovery.ts'
import { createLiveRenderer, type LiveRendererOptions } from '../output/liveRenderer.ts'
import { createRenderStates } from '../output/renderStates.ts'
import { noteShown } from '../output/shownClips.ts'

const takeFace = ({ family, weight, style, bytes }: LentFace) =>
  void registerEmbeddedFontFace(family, weight, style, bytes).catch((error: unknown) =>
    console.warn(`[output] The font "${family}" can't be used:`, error),
  )
/** What texts of any project need in a window that opens none. Answers the end of it. */
export function followFonts(): () => void {
  void loadBundledFonts()
  return borrowFaces(takeFace)
}

const RETRY_MS = 10_000

export interface OutputPictureOptions extends Pick<LiveRendererOptions, 'capture' | 'onPainted'> {
  element: HTMLElement
  surface: string
  fps: number
  onShown?: () => void
}
/** Draws from its start on: the first slide needn't wait for an engine. */
export function startOutputPicture(options: OutputPictureOptions) {
  const { surface } = options
  const states = createRenderStates()
  const resolution = readPageSettings(location.search).outputResolution
  const address = new URLSearchParams(location.hash.split('?')[1])
  const isCaptured = address.get('renderer') === 'webgl'
  const renderer = createLiveRenderer({ ...options, states, resolution, isCaptured, isOutput: true })
  const commits = address.get('commit') === 'invalidate'
  const stopTicks = isCaptured
    ? followCardTicks(renderer.presenter, { commits, getBackend: renderer.getBackend })
    : null
  let retry: ReturnType<typeof setTimeout> | undefined
  // Nobody can press "Retry" here: after a failure every new slide is another chance, and so is every while.
  const ensureRunning = async (): Promise<void> => {
    clearTimeout(retry)
    try {
      await (lastRecoveryEvent(surface)?.phase === 'failed' ? renderer.restart() : renderer.start())
    } catch (error) {
      console.error('[output] No picture can be drawn:', error)
      retryLater()
    }
  }
  const retryLater = () => {
    clearTimeout(retry)
    retry = setTimeout(() => void ensureRunning(), RETRY_MS)
  }
  // While the graphics process begins anew, a first attempt can fail, and the next slide may be a sermon away.
  const stopListening = onRecoveryEvent((event) => {
    if (event.surface === surface && event.phase === 'failed') retryLater()
  })
  void ensureRunning()
  return {
    show(state: SlideRenderState | null): void {
      states.set(state)
      noteShown(surface, state)
      void ensureRunning()
    },
    refresh: (): void => renderer.refresh(),
    isMoving: renderer.isMoving,
    prewarm: (state: SlideRenderState): void => void renderer.prewarm(state).catch(() => {}),
    stop(): void {
      stopListening()
      clearTimeout(retry)
      stopTicks?.()
      void renderer.stop()
    },
  }
}

/** Lets what is behind the picture through, for devices that key it over another one. */
export function applyTransparentBackground(isOn: boolean): () => void {
  if (!isOn) return () => {}
  const { documentElement: root, body } = document
  const before = [root.style.background, body.style.background, root.style.colorScheme]
  root.style.background = body.style.background = 'transparent'
  root.style.colorScheme = 'normal'
  return () => {
    ;[root.style.background, body.style.background, root.style.colorScheme] = before as [string, string, string]
  }
}
export const useTransparentBackground = (isOn: boolean): void =>
  useLayoutEffect(() => applyTransparentBackground(isOn), [isOn])
