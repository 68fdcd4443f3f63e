import { errorText } from '../../services/app/errorText.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { ensureSafeImportProject } from '../../hooks/projectFolder/importTarget.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { toastService } from '../../services/app/toastService.ts'
import { pageSizes } from '../../services/document/html/pageMetadata.ts'
import {
  documentExtensionList,
  importDocumentFile,
  type ImportedDocument,
} from '../../services/document/import/importDocumentFile.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { generateUuid } from '../../model/ids.ts'
import type { RichTextNode } from '../../model/records.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { downloadDropboxFile } from '../../services/projectFolder/storage/dropbox/dropboxClient.ts'

const get = useEditorStore.getState

/** False when no project can take a document; the person was told. */
export async function ensureProjectForDocuments(): Promise<boolean> {
  await projectStarted()
  if (await ensureSafeImportProject(projectFolder())) return true
  toastService.error('Could not find a place to save this import — check your Library setup.')
  return false
}

/** Pictures that came inside the text go to the project's media: every save would write them again. */
async function withStoredPictures(node: RichTextNode): Promise<RichTextNode> {
  const { src, alt } = (node.attrs ?? {}) as Record<string, string | undefined>
  if (node.type === 'image' && src?.startsWith('data:image/')) {
    const blob = await (await fetch(src)).blob()
    const file = new File([blob], `picture.${/\/(\w+)/.exec(blob.type)?.[1]}`, { type: blob.type })
    const media = await importDroppedMediaFile(file, getCurrentProjectService()?.assetService ?? null)
    const stored = media && {
      src: media.src,
      assetHash: media.assetHash,
      alt: alt || 'Picture',
      mediaId: generateUuid(),
    }
    return { ...node, attrs: { ...node.attrs, ...stored } }
  }
  const content: RichTextNode[] = []
  for (const child of node.content ?? []) content.push(await withStoredPictures(child))
  return node.content ? { ...node, content } : node
}

/** Answers the new file's id; null when no project could take it. */
async function landImportedDocument(document: ImportedDocument): Promise<string | null> {
  if (!(await ensureProjectForDocuments())) return null
  const content = await withStoredPictures(document.content)
  const fileId = get().addFile(document.name, 'document', pageSizes.letter)
  get().updateDocumentMetadata(fileId, { ...document, content, updatedAt: Date.now() })
  return fileId
}

/** Tells why when it fails. */
async function openImported(read: () => File | Promise<File>): Promise<void> {
  try {
    await landImportedDocument(await importDocumentFile(await read()))
  } catch (error) {
    toastService.error(`Failed to open: ${errorText(error)}`)
  }
}
export const importDocumentFileToProject = (file: File): Promise<void> => openImported(() => file)

/** Whatever has no extension of a document is read as text. */
export const importDocumentFromPath = (path: string, name: string): Promise<void> =>
  openImported(
    async () =>
      new File([await downloadDropboxFile(path)], name, {
        type: /\.(doc|pages|rtf|odt)$/i.test(name) ? '' : 'text/plain',
      }),
  )

export async function pickAndImportDocument(): Promise<void> {
  // Those that can't be read are offered too: whoever picks one is told what to do with it.
  const [file] = await pickFiles([...documentExtensionList, '.doc', '.pages', '.rtf', '.odt'].join())
  if (file) await importDocumentFileToProject(file)
}
