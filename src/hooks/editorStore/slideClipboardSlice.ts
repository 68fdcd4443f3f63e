import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import {
  buildSlidePayload,
  listPayloadVariants,
  parseSlidePayload,
  restoreAssets,
  withRestoredAssets,
  type SlideClipboardPayload,
} from './slidePayload.ts'
import type { NewSlideVariant } from './slideSlice.ts'
import type { EditorGet, SliceCreator } from './state.ts'

/** Whole slides on the system's clipboard, with every variant and the pictures they show. */
export interface SlideClipboardActions {
  copySlideToClipboard(): Promise<void>
  /** At the end of the slides. Other text on the clipboard is left alone. */
  pasteSlideFromClipboard(): Promise<void>
}

async function copySlide(get: EditorGet): Promise<void> {
  const { activeSlideId } = get()
  if (!activeSlideId) {
    console.warn('[copySlideToClipboard] No active slide')
    return
  }
  get().saveCurrentLayersToVariant()
  const slide = get().slides.find((one) => one.id === activeSlideId)
  if (!slide) {
    console.warn('[copySlideToClipboard] Slide not found')
    return
  }
  try {
    await navigator.clipboard.writeText(JSON.stringify(await buildSlidePayload(slide)))
  } catch (error) {
    console.error('[copySlideToClipboard] Failed to copy slide:', error)
  }
}

async function insertPayload(get: EditorGet, payload: SlideClipboardPayload): Promise<void> {
  const given = listPayloadVariants(payload)
  const service = getCurrentProjectService()
  const restored = await restoreAssets(payload, service?.assetService)
  // The pictures went into that project: another one would show them only until it is closed.
  if (service !== getCurrentProjectService()) throw new Error('Another project was opened meanwhile')
  const variants = given.map(({ key, layers, ...variant }): [string, NewSlideVariant] => {
    const [languageCode, formatId, snapshotId] = key.split('.')
    const address = {
      languageCode: languageCode || 'en',
      formatId: formatId || 'widescreen',
      snapshotId: snapshotId ?? 'main',
    }
    return [key, { ...variant, ...address, layers: withRestoredAssets(layers, restored) }]
  })
  const { name, slideType, groupId, notes } = payload.slide
  const slideId = get().createSlide({
    setActive: false,
    isCopy: true,
    name: `${name} (Pasted)`,
    ...(slideType && { slideType }),
    ...(groupId && { groupId }),
    ...(notes && { notes }),
    variants: Object.fromEntries(variants),
  })
  // As any other slide: language, format and snapshot stay, and a variant that it lacks for them is made.
  if (slideId) await get().setActiveSlide(slideId)
}

export const createSlideClipboardSlice: SliceCreator<SlideClipboardActions> = (_set, get) => ({
  copySlideToClipboard: () => copySlide(get),
  pasteSlideFromClipboard: async () => {
    try {
      const payload = parseSlidePayload(await navigator.clipboard.readText())
      if (payload) await insertPayload(get, payload)
    } catch (error) {
      console.error('[pasteSlideFromClipboard] Failed to paste slide:', error)
    }
  },
})
