import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { measurePicture } from '../../../services/projectFolder/assets/mediaPictures.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'

async function readPicture(): Promise<Blob | null> {
  for (const item of await navigator.clipboard.read()) {
    const type = item.types.find((one) => one.startsWith('image/'))
    if (type) return item.getType(type)
  }
  return null
}

/** Puts a picture that another program copied onto the slide, and into the project where that is possible. */
export async function pastePicture(getState: () => EditorState): Promise<void> {
  // Another program may own the clipboard, or hold nothing that the page may read.
  const picture = await readPicture().catch(() => null)
  const size = picture && (await measurePicture(picture))
  if (!size) return
  const stored = await getProjectFileService().importImageFile(picture, 'pasted-image')
  getState().addImageLayer(stored ?? URL.createObjectURL(picture), size.width, size.height)
}
