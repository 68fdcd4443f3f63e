import type { MediaUpload } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { retryFailedClips } from '../../services/orvane/delivery/clips.ts'
import { neighbouringSlides } from '../../content/slideText.ts'
import { isSessionLive, logFailure } from './access.ts'
import { currentBuild, noteDelivery, pushBuild } from './broadcast.ts'
import { resolveMedia } from './media.ts'
import type { Built } from './onAir.ts'
import { registerLiveDeck } from './preload.ts'

const { getState, setState } = useEditorStore

export const changeMediaUpload = (change: Partial<MediaUpload>): void =>
  setState(({ ovMediaUpload }) => ({ ovMediaUpload: { ...ovMediaUpload, ...change } }))

/** The slide on air and the next ones; with nothing on air, the first ones. */
function nearSlideIds({ raw, restingId }: Built): Set<string> {
  const { ovcLiveSlide: live } = getState()
  const near = live
    ? neighbouringSlides(live.order, live.slideId, { after: 2 }, live.stepIndex)
    : raw.slides.slice(0, 2)
  return new Set([...near.map(({ id }) => id), restingId ?? ''])
}

let newestPass = 0
/** Sends the media of what is on air behind its words: first those of the slides that are near, then all. */
export async function runBackgroundMediaUpload(built: Built): Promise<void> {
  const pass = ++newestPass
  const isWanted = () => pass === newestPass && built === currentBuild() && isSessionLive()
  const report = (change: Partial<MediaUpload>) => isWanted() && changeMediaUpload(change)
  try {
    for (const focusSlideIds of [nearSlideIds(built), null]) {
      const result = await resolveMedia(built.raw, built.projectPath, {
        screenFormatIds: built.screenFormatIds,
        // A pass that was overtaken leaves the rest undone.
        focus: { has: (slideId) => isWanted() && (focusSlideIds?.has(slideId) ?? true) },
        onProgress: (done, total, failed) => report({ state: 'uploading', done, total, failed, failedAssets: [] }),
      })
      if (!isWanted()) return
      const { snapshot, resolved: done, total, failures, substitutedFonts: substituted } = result
      noteDelivery(built.file.id, { raw: built.raw, snapshot })
      await pushBuild(built)
      if (result.deferred && focusSlideIds) continue
      report({
        state: failures.length ? 'error' : 'ready',
        done,
        total: Math.max(total, failures.length),
        failed: failures.length,
        failedAssets: failures,
      })
      setState({ ovRuntimeFonts: { substituted } })
      return await registerLiveDeck(built, snapshot)
    }
  } catch (error) {
    logFailure('[ov] background media upload failed:')(error)
    report({ state: 'error', done: 0, total: 1, failed: 1, failedAssets: [] })
  }
}

export async function redeliverLiveMedia(): Promise<void> {
  const built = currentBuild()
  if (built && isSessionLive()) await runBackgroundMediaUpload(built)
}
export function ovRetryMediaUpload(): Promise<void> {
  retryFailedClips()
  return redeliverLiveMedia()
}
