import { ensureSlideDisplayPreview } from '../../previews/ensureSlideDisplayPreview.ts'
import { buildLivePreviewScope, sweepLivePreviews } from '../../previews/livePreviewSweep.ts'
import { ProactivePreviewQueue } from '../../previews/ProactivePreviewQueue.ts'
import {
  dropLivePreviewIndexEntries,
  flushLivePreviewIndexes,
  indexedLivePreviewKeys,
} from '../../previews/stillStamps.ts'
import { whenIdle } from '../../previews/whenIdle.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { EditorState } from '../editorStore/state.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState } = useEditorStore
const timing = { restMs: 2500, sweepAfterMs: 5000, sweepIdleMs: 10_000 }
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

let lastInputAt = performance.now()
for (const name of ['pointerdown', 'pointermove', 'keydown', 'wheel'])
  globalThis.addEventListener?.(name, () => (lastInputAt = performance.now()), { capture: true, passive: true })

const isShowing = ({ ovcWorkspace }: EditorState) => ovcWorkspace?.destinations.some(({ status }) => status === 'armed')
const whenShowEnds = () =>
  new Promise<void>((resolve) => {
    const end = useEditorStore.subscribe((state) => {
      if (isShowing(state)) return
      end()
      resolve()
    })
  })
/** A large still holds the window and the graphics card for a moment: never under a hand, never beside a show. */
async function whenFree(): Promise<void> {
  for (;;) {
    await whenIdle()
    const restLeftMs = lastInputAt + timing.restMs - performance.now()
    if (isShowing(getState())) await whenShowEnds()
    else if (restLeftMs > 0) await pause(restLeftMs)
    else return
  }
}

let queue: ProactivePreviewQueue | undefined
export const getProactivePreviewQueue = (): ProactivePreviewQueue =>
  (queue ??= new ProactivePreviewQueue({
    whenFree,
    ensureFn: ({ fileId, slideId, formatId }) => ensureSlideDisplayPreview(fileId, slideId, formatId),
  }))

export function enqueueActiveFilePreviews({ slidesEnabled, slides, activeFileId, activeFormatId }: EditorState): void {
  if (!slidesEnabled || !activeFileId) return getProactivePreviewQueue().cancelAll()
  const own = slides.filter(({ fileId }) => fileId === activeFileId)
  getProactivePreviewQueue().enqueueAll(
    own.map(({ id }) => ({ fileId: activeFileId, slideId: id, formatId: activeFormatId })),
  )
}

async function sweep(): Promise<void> {
  const service = getProjectFileService()
  const { projectPath, session } = service
  if (!projectPath) return
  const state = getState()
  const listed = service.manifest?.files.flatMap(({ id }) => (id ? [{ id }] : [])) ?? []
  const scope = buildLivePreviewScope({ ...state, files: state.files.length ? [...state.files, ...listed] : [] })
  await flushLivePreviewIndexes()
  const deleted = await sweepLivePreviews(
    {
      listPreviews: service.listPreviews,
      // Another project may have been opened meanwhile.
      deletePreview: async (path) => service.session === session && service.deletePreview(path),
      indexedKeys: (fileId) => indexedLivePreviewKeys(projectPath, fileId),
      dropIndexEntries: (fileId, keys) => dropLivePreviewIndexEntries(projectPath, fileId, keys),
    },
    scope,
  )
  if (deleted.length) console.log(`[previewOrphanSweep] removed ${deleted.length} orphaned live-preview path(s)`)
}

let isSweepPending = false
/** One sweep, a while from now, however often it is asked for until then. */
export function scheduleLivePreviewSweep(): void {
  if (isSweepPending) return
  isSweepPending = true
  void pause(timing.sweepAfterMs)
    .then(() => whenIdle(timing.sweepIdleMs))
    .then(sweep)
    .catch((error: unknown) => console.warn('[previewOrphanSweep] sweep failed', error))
    .finally(() => (isSweepPending = false))
}
