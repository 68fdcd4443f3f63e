import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { sourceFileOf, type SourceFile } from '../../services/proPresenter/editing/saveOverSource.ts'
import {
  ProPresenterImporter,
  type ProPresenterImportResult,
} from '../../services/proPresenter/reading/ProPresenterImporter.ts'
import {
  mediaInMemory,
  resolveImportedSlideMedia,
} from '../../services/proPresenter/reading/resolveImportedSlideMedia.ts'
import { songOf } from '../decks/slideImport.ts'
import { asEditorSlides } from './editorSlides.ts'
import { convertOpenDesigns, openDesignSources } from './designSources.ts'
import { noSlides } from './wording.ts'

const { getState } = useEditorStore

let linked: { fileId: string; source: SourceFile } | null = null

/** What Save writes into, while the editor holds a presentation that was opened from ProPresenter. */
export const linkedSource = (): SourceFile | null =>
  linked?.fileId === getState().ppImportedFileId ? linked.source : null

/** As a draft beside the open files. Answers the media that were not found. */
async function loadIntoEditor(
  { slides, assets, context, warnings }: ProPresenterImportResult,
  fileName: string | undefined,
) {
  if (warnings?.length) console.info('[ProPresenter import]', warnings)
  const { updatedSlides, unresolvedRefs } = await resolveImportedSlideMedia({ slides, assets, ...mediaInMemory })
  const grouped = await asEditorSlides(updatedSlides)
  getState().loadImportedPresentation(grouped, 'propresenter', { fileName, song: songOf(context) })
  getState().setEditorMode('design')
  return unresolvedRefs
}

function tellMissingMedia(references: readonly string[]): void {
  if (!references.length) return
  console.warn('[ProPresenter import] unresolved media references (likely authored on another machine):', references)
  toastService.error(`${counted(references.length, 'media reference')} could not be found and will show as missing`)
}

async function open(path: string | null, givenName: string | undefined): Promise<void> {
  const files = globalThis.desktopAPI?.proPresenter
  if (!files || !path)
    throw new Error(
      "Opening a presentation for editing requires the desktop app — ProPresenter's API does not serve raw .pro files.",
    )
  const bytes = await files.readFile(path)
  if (!bytes.length) throw new Error('Empty presentation data')
  const result = await ProPresenterImporter.import(bytes)
  const { slides, context, presentation } = result
  if (!slides.length || !presentation) throw new Error(noSlides)
  const name = context?.sourceName ?? givenName
  const missing = await loadIntoEditor(result, name)
  const fileId = getState().ppImportedFileId!
  const designs = convertOpenDesigns(openDesignSources(fileId), 'editable-text')
  linked = { fileId, source: sourceFileOf(path, presentation, designs) }
  getState().setPPImportedUUID(context?.sourceUuid ?? null)
  getState().setPPImportedPath(path)
  getState().setPPImportedName(name ?? null)
  toastService.success(`Imported "${name ?? 'presentation'}" (${counted(slides.length, 'slide')}) into editor`)
  tellMissingMedia(missing)
}

/** Save then writes back into that file. Tells the user how it went. */
export async function openProPresenterFileForEditing({
  path,
  name,
}: {
  path: string | null
  name?: string
}): Promise<boolean> {
  getState().setPPImporting(true)
  try {
    await open(path, name)
    return true
  } catch (error) {
    toastService.error(`Import failed: ${errorText(error)}`)
    return false
  } finally {
    getState().setPPImporting(false)
  }
}
