import { errorText } from '../../services/app/errorText.ts'
import type { Editor } from '@tiptap/core'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { toastService } from '../../services/app/toastService.ts'
import { insertDocumentMedia } from '../../services/document/editor/mediaNodes.ts'
import type { SlashCommand } from '../../services/document/editor/slashCommands.ts'
import { highlightAt } from '../../services/document/highlights/highlightRuns.ts'
import { captureWebsiteForDocument, parseVideoArgument, videoNameFromUrl } from '../../services/document/webMedia.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'

export async function insertMediaFiles(editor: Editor, files: readonly File[], sourceUrl?: string): Promise<void> {
  for (const file of files) {
    const media = await importDroppedMediaFile(file, getCurrentProjectService()?.assetService ?? null)
    if (!media || editor.isDestroyed) continue
    insertDocumentMedia(editor, sourceUrl ? { ...media, name: file.name.replace(/\.png$/, '') } : media, sourceUrl)
  }
}

async function pickMediaFile(kind: 'image' | 'video'): Promise<File | undefined> {
  const [file] = await pickFiles(`${kind}/*`)
  return file
}
async function pickAndInsert(editor: Editor, kind: 'image' | 'video'): Promise<void> {
  const file = await pickMediaFile(kind)
  if (file) await insertMediaFiles(editor, [file])
}

const insertDocumentVideo = (editor: Editor, src: string) =>
  insertDocumentMedia(editor, { kind: 'video', src, name: videoNameFromUrl(src) }, src)

type Action = (editor: Editor, argument: string) => unknown
const actions: Partial<Record<SlashCommand['id'], Action>> = {
  photo: (editor) => pickAndInsert(editor, 'image'),
  scripture: (_editor, reference) => dispatchEvent(new CustomEvent('open-scripture-panel', { detail: { reference } })),
  async website(editor, address) {
    const captured = await captureWebsiteForDocument(address)
    if (captured) await insertMediaFiles(editor, [captured.file], captured.url)
  },
  video(editor, argument) {
    const video = parseVideoArgument(argument)
    if (video.kind === 'browse') return pickAndInsert(editor, 'video')
    if (video.kind === 'link') return insertDocumentVideo(editor, video.url)
    return toastService.error(
      `"${video.raw}" isn't a video we can open — link to it, or use /video on its own to browse.`,
    )
  },
  slideBreak(editor) {
    const { doc, selection } = editor.state
    if (highlightAt(doc, selection.from)) editor.commands.insertSlideBreak(selection.from)
    else toastService.info('A slide break goes inside a highlight, where the next slide is to begin.')
  },
}

export function runProseCommand(editor: Editor, id: SlashCommand['id'], argument: string): void {
  Promise.resolve(actions[id]?.(editor, argument)).catch((error: unknown) =>
    toastService.error(`That could not be added: ${errorText(error)}`),
  )
}
