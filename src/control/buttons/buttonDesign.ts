import type { ControlButton } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../layers/factories.ts'
import { createEmptyDesignManifest } from '../../model/fileBuilders.ts'
import type { HeskFile } from '../../model/records.ts'
import { libraryFolder, loadSlidePictures, openForDesign, returnToConsole } from '../../presenting/console/index.ts'
import { writeIntoProject } from '../../projects/files/writeIntoProject.ts'
import { toastService } from '../../services/app/toastService.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { manifestFromStore } from '../../hooks/saving/fileContent.ts'
import { filePlaced } from '../../hooks/saving/fileTurns.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { ctrlUpdateButton } from '../pages/controlPages.ts'
import { labelOf } from './buttonActions.ts'

const { getState, setState } = useEditorStore

const findButton = (pageId: string | null, buttonId: string | null) =>
  getState()
    .ctrlPages.find(({ id }) => id === pageId)
    ?.buttons.find(({ id }) => id === buttonId)
export const designedButton = (): ControlButton | undefined =>
  findButton(getState().ctrlEditingButtonPageId, getState().ctrlEditingButtonId)

function firstDesign(name: string): HeskFile {
  const file = createEmptyDesignManifest(name, DEFAULT_CANVAS_SIZE)
  const words = { ...createTextLayer(0, 0, name), ...DEFAULT_CANVAS_SIZE }
  // To be read on a button that is no higher than a line.
  const fontSize = Math.min(560, Math.round(2700 / name.length))
  Object.assign(words.text!, { fontSize, fontWeight: 700, align: 'center', verticalAlign: 'middle' })
  for (const variant of Object.values(file.slides[0]!.variants))
    Object.assign(variant, { backgroundColor: '#333333', layers: [words] })
  return file
}
/** The one that it has, else a new one. Answers its name among the Library's files. */
async function createButtonDesignFile(folder: string, button: ControlButton): Promise<string> {
  const { designFile } = button
  const isThere =
    designFile && !/[/\\]/.test(designFile) && (await globalThis.desktopAPI!.fs.exists(`${folder}/files/${designFile}`))
  return isThere ? designFile : (await writeIntoProject(firstDesign(labelOf(button)), folder)).filename
}

export async function ctrlStartButtonDesign(pageId: string, buttonId: string): Promise<void> {
  try {
    const folder = await libraryFolder()
    const designFile = await createButtonDesignFile(folder, findButton(pageId, buttonId)!)
    if (
      (await ctrlUpdateButton(pageId, buttonId, { designFile })) &&
      (await openForDesign(folder, `${folder}/files/${designFile}`))
    )
      setState({ ctrlEditingButtonId: buttonId, ctrlEditingButtonPageId: pageId })
  } catch (error) {
    console.warn('[ButtonDesign] No workspace Library project available — cannot open design.', error)
    toastService.error("The button's design could not be opened.")
  }
}

/** The button keeps a picture of its design, so that the console needs neither the file nor an engine to show it. */
export async function ctrlFinishButtonDesign(): Promise<void> {
  getState().saveCurrentLayersToVariant()
  const { ctrlEditingButtonPageId: pageId, ctrlReturnContext: opened, currentProjectPath, ...state } = getState()
  const [button, file] = [designedButton(), state.files.find(({ id }) => id === state.activeFileId)]
  try {
    if (!button || !file || file.id !== opened?.fileId || currentProjectPath !== opened.projectPath)
      throw new Error('Another file is open')
    const slide = manifestFromStore(getState(), file).slides[0]!
    const designPicture = await (
      await loadSlidePictures()
    ).slidePictureUrl(slide, { formatId: slide.primaryFormatId, projectPath: null })
    // It may have been given another name meanwhile.
    await filePlaced(file.id)
    const designFile = storeFileFilename(getState().files.find(({ id }) => id === file.id) ?? file)
    if (!(await ctrlUpdateButton(pageId!, button.id, { hasDesign: true, designPicture, designFile }))) return
  } catch (error) {
    console.warn('[ButtonDesign] No picture was made:', error)
    toastService.error('The button keeps the look that it had.')
  }
  await returnToConsole()
}
