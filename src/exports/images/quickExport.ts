import { askWhereToSave, rememberFolderOf } from '../../services/app/saveLocation.ts'
import type { QuickExportRequest } from '../../hooks/editorStore/exportSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { download } from '../../services/app/download.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'

const folderKey = 'hesk-editor-quick-export-folder'
const withEnding = (name: string, ending: string) =>
  name.toLowerCase().endsWith(`.${ending}`) ? name : `${name}.${ending}`

/** False when the person chose no place for it. */
export async function quickExport(wantedName: string, request: QuickExportRequest): Promise<boolean> {
  const { format } = request
  const name = withEnding(toSafeName(wantedName, 'export'), format)
  // Drawn while the person is still choosing. Its failure counts only once the picture is wanted.
  const image = useEditorStore.getState().renderQuickExportImage(request)
  image.catch(() => {})
  if (!hasHost()) {
    download(await image, name)
    return true
  }
  const kind = format.toUpperCase()
  const path = await askWhereToSave({ title: 'Quick Export', name, kind, ending: format, folderKey })
  if (!path) return false
  const { fs, showItemInFolder } = globalThis.desktopAPI!
  await fs.writeFile(path, new Uint8Array(await (await image).arrayBuffer()))
  rememberFolderOf(path, folderKey)
  await showItemInFolder(path).catch(() => {})
  return true
}
