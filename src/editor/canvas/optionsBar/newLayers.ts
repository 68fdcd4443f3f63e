import { loadProjectSlides } from '../../../services/projectFolder/project/folderReaders.ts'
import { builtInRoleLabel } from '../../../content/pour/designRoles.ts'
import { buildRoleFieldTextLayer, resolveRoleTextStyle } from '../../../content/pour/roleFields.ts'
import type { Rect } from '../../../geometry/transform.ts'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { resolveEditorThemeId } from '../../../hooks/editorStore/editorTheme.ts'
import { importThemeSwatchesIntoStore } from '../../../hooks/themes/applyTheme.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { withFreshFillIds } from '../../../layers/copies.ts'
import { applyableTemplateSlides } from '../../../layers/templates/themeApplyPlan.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { getCurrentProjectService } from '../../../services/projectFolder/project/ProjectService.ts'
import { crossThemeAssetBoundary } from '../../../services/themes/themeBoundary.ts'
import { adjustmentLayerKinds } from '../../properties/adjustmentLayer/adjustmentLayerKinds.ts'
import { openSection } from '../../properties/openSections.ts'
import { pickMedia } from '../../properties/pickMedia.ts'
import { watchOpenSlide } from '../areas/maskMerge.ts'
import { placeAt } from '../canvasDrop.ts'
import { wholeBox } from '../tools/boxDrag.ts'
import { textIn } from '../tools/textTool.ts'
import { beginNewText } from '../typing/textSession.ts'

const { getState } = useEditorStore
const plain = { rotation: 0, visible: true, opacity: 1, locked: false }

/** In the middle of the slide, as shares of its sides. */
function middleBox(widthShare: number, heightShare: number): Rect {
  const canvas = getActiveCanvasSize(getState())
  const [width, height] = [canvas.width * widthShare, canvas.height * heightShare]
  return wholeBox({ x: (canvas.width - width) / 2, y: (canvas.height - height) / 2, width, height })
}

export function addPlainText(): void {
  getState().setActiveTool('select')
  beginNewText(textIn(middleBox(0.6, 0.11), 'auto-height'))
}

/** A text in the look that the slide's theme has for a role, and where the theme has it if there is room. */
export async function addRoleText(role: string): Promise<void> {
  const state = getState()
  const isStillOpen = watchOpenSlide()
  const themePath = state.themes.find(({ id }) => id === resolveEditorThemeId(state))?.projectPath
  const slides = themePath ? applyableTemplateSlides(await loadProjectSlides(themePath).catch(() => [])) : []
  const { designRole } = state.slides.find(({ id }) => id === state.activeSlideId) ?? {}
  const style = resolveRoleTextStyle({ slides, designRole, formatId: state.activeFormatId }, role)
  const built = buildRoleFieldTextLayer(
    '',
    role,
    builtInRoleLabel(role) || 'Text',
    style,
    state.layers,
    getActiveCanvasSize(state),
  )
  const own =
    style.source === 'role'
      ? slides
          .flatMap((slide) => pickVariantEntry(slide, state.activeFormatId)?.[1].layers ?? [])
          .find(({ id }) => id === style.fromLayerId)
      : undefined
  const { structuredText: _ofOtherWords, dataBinding: _alsoOfThem, ...look } = own?.text ?? built.text!
  const layer = withFreshFillIds({
    ...built,
    ...(own?.effects && { effects: own.effects }),
    text: { ...look, content: built.text!.content },
  })
  const layerSets = [[themePath ? await importThemeSwatchesIntoStore(getState, themePath, layer) : layer]]
  const crossing = {
    themeProjectPath: themePath,
    targetProjectPath: state.currentProjectPath,
    layerSets,
    via: 'Add ▸ theme role text',
  }
  const [[brought = layer] = []] = await crossThemeAssetBoundary(crossing)
  if (isStillOpen()) getState().addLayer(brought)
}

export async function addPickedImage(): Promise<void> {
  const media = await pickMedia('image')
  const assets = getCurrentProjectService()?.assetService ?? null
  if (media) await placeAt(getState().activeSlideId!, [media], undefined, assets)
}

export const addEmptyGroup = (): void =>
  getState().addLayer({ ...plain, ...middleBox(0.3, 0.3), type: 'group', name: 'Group' })
export const addEmptyFrame = (): void => void getState().addFrameLayer(middleBox(1 / 3, 1 / 3))

export function addInputField(): void {
  getState().addLayer({
    ...plain,
    ...middleBox(0.4, 0.09),
    type: 'input',
    name: 'Input Field',
    input: { placeholder: 'Type your answer' },
  })
  openSection('inputLayer')
}

/** It changes the colours of everything below it. */
export function addAdjustmentLayer(kind: string): void {
  const { label: name, start } = adjustmentLayerKinds[kind]!
  getState().addLayer({ ...plain, ...middleBox(1, 1), type: 'adjustment', name, adjustment: { kind, ...start?.() } })
  openSection('adjustment-layer')
}
