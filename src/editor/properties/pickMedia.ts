import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { readDroppedMedia } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'

/** Asks for a picture or clip and brings it into the project. Null when the person chose none or went elsewhere. */
export async function pickMedia(kind: 'image' | 'video'): Promise<PlaceableMedia | null> {
  const { activeSlideId } = useEditorStore.getState()
  const [file] = await pickFiles(`${kind}/*`)
  if (!file) return null
  const assets = getCurrentProjectService()?.assetService ?? null
  const { medias } = await readDroppedMedia({ item: null, files: [file] }, assets)
  const media = medias.find((one) => one.kind === kind)
  if (!media && medias.length) toastService.warning(`“${file.name}” is no ${kind === 'image' ? 'picture' : 'video'}.`)
  return media && useEditorStore.getState().activeSlideId === activeSlideId ? media : null
}
