import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'

/** Asks for a picture or clip in the media panel. Null when the person chose none or went elsewhere. */
export function pickMedia(kind: 'image' | 'video' | 'all'): Promise<PlaceableMedia | null> {
  const { activeSlideId } = useEditorStore.getState()
  return new Promise((resolve) => {
    const choose = (media: unknown) =>
      resolve(useEditorStore.getState().activeSlideId === activeSlideId ? (media as PlaceableMedia) : null)
    useEditorStore.getState().openMediaPanel(choose, { kind })
    const stop = useEditorStore.subscribe(({ mediaSelectCallback }) => {
      if (mediaSelectCallback === choose) return
      stop()
      resolve(null)
    })
  })
}
