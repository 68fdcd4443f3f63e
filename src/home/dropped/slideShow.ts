import { keepDraft, refuseUnsaved } from '../../hooks/saving/fileActions.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import type { StoredTransition } from '../../model/records.ts'
import { createMediaLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'

export const advanceSeconds = [0, 3, 5, 10, 15, 30]
export const transitions: readonly { label: string; value: StoredTransition }[] = [
  { label: 'None', value: { type: 'cut', duration: 0 } },
  { label: 'Dissolve', value: { type: 'dissolve', duration: 500 } },
  { label: 'Fade to Black', value: { type: 'fade-black', duration: 1000 } },
  { label: 'Slide', value: { type: 'push', direction: 'left', duration: 500 } },
]
export interface SlideShow {
  /** 0: the operator moves on by hand. */
  seconds: number
  transition: StoredTransition
}

/** Each picture whole on a slide of its own, in a new presentation that then is open. */
export async function makeSlideShow(pictures: readonly PlaceableMedia[], show: SlideShow): Promise<void> {
  const { getState: get, setState: set } = useEditorStore
  const canvasSize = DEFAULT_CANVAS_SIZE
  const slides = pictures.map((picture) => {
    const media = { ...picture, dropDefaults: { ...picture.dropDefaults, fit: 'contain' as const } }
    const layers = [createMediaLayer({ media, canvasSize })]
    return { name: picture.name?.replace(/\.[^.]+$/, ''), canvasSize, layers, backgroundColor: '#000000' }
  })
  get().loadImportedPresentation(slides, 'pictures', { fileName: 'Pictures' })
  const fileId = get().activeFileId!
  const runs = show.seconds > 0
  get().updatePresentationSettings(fileId, {
    defaultTransition: show.transition,
    ...(runs && { mode: 'loop', loopAtEnd: true, autoAdvance: { enabled: true, intervalMs: show.seconds * 1000 } }),
  })
  await keepDraft({ get, set }, fileId, 'Pictures')
  get().setEditorMode('design')
  refuseUnsaved({ get, set }, fileId)
}
