import { builtInRoleLabel } from '../../../content/pour/designRoles.ts'
import { createFill } from '../../../fills/createFill.ts'
import { EFFECT_GROUP_LABELS, getEssentialEffectsByGroup, getMoreEffectsByGroup } from '../../../fills/effectCatalog.ts'
import { FILL_TYPE_OPTIONS } from '../../../fills/fillMenu.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { openTemplateLibrary } from '../../../hooks/templates/templateLibraryStore.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { withLayerFills } from '../../../layers/fillLists.ts'
import { findImageBearingSlot } from '../../../layers/imagePlacement.ts'
import type { Layer } from '../../../layers/layer.ts'
import { listOutermost } from '../../../layers/layerTree.ts'
import type { SearchEntry } from '../../../ui/fields/rankSearchEntries.ts'
import { adjustmentLayerKinds } from '../../properties/adjustmentLayer/adjustmentLayerKinds.ts'
import { fillsOf, hasFillStack } from '../../properties/layerPaint.ts'
import { openSection } from '../../properties/openSections.ts'
import { sectionsFor } from '../../properties/section.ts'
import { openLayerMode } from '../modes/useModeLayer.ts'
import { placeLayers } from '../stage.ts'
import { tryTemplate } from '../templatePreview.ts'
import {
  addAdjustmentLayer,
  addEmptyFrame,
  addEmptyGroup,
  addInputField,
  addPickedImage,
  addPlainText,
  addRoleText,
} from './newLayers.ts'

export interface QuickAddItem extends SearchEntry {
  id: string
  /** The heading that it stands under. */
  group: string
  run: () => unknown
}

const { getState } = useEditorStore

/** `keywords` are parted by commas. */
const itemIn =
  (group: string) =>
  (id: string, label: string, keywords: string, run: () => unknown): QuickAddItem => ({
    id,
    label,
    group,
    keywords: `${group},${keywords}`.toLowerCase().split(','),
    run,
  })

function addFill(layerId: string, type: string): void {
  const layer = getState().layers.find(({ id }) => id === layerId)
  if (!layer) return
  const fill = createFill(type)
  getState().updateLayer(layerId, withLayerFills(layer, [...fillsOf(layer), fill]))
  getState().pushHistory(true)
  useEditorStore.setState({ _autoExpandFillId: fill.id })
  openSection('fills-effects')
}

function paintItems(layer: Layer): QuickAddItem[] {
  if (!hasFillStack(layer)) return []
  const showsImage = findImageBearingSlot(layer) !== null
  const effects = [getEssentialEffectsByGroup, getMoreEffectsByGroup].flatMap((list) =>
    [...list(layer.type, showsImage).values()].flat(),
  )
  const paints = FILL_TYPE_OPTIONS.filter(({ type }) => type !== 'image' && type !== 'video')
  const fills = layer.type === 'image' ? [] : paints
  return [
    ...effects.map(({ type, label, group }) =>
      itemIn('Effects')(`effect:${type}`, label, EFFECT_GROUP_LABELS[group], () => addFill(layer.id, type)),
    ),
    ...fills.map(({ type, label }) =>
      itemIn('Fills')(`fill:${type}`, `${label} Fill`, 'paint', () => addFill(layer.id, type)),
    ),
  ]
}

const panels = [
  ['action', 'Action…', 'click,trigger,link,interactive,button'],
  ['build', 'Build…', 'reveal,animate in,click to reveal'],
  ['motion', 'Motion…', 'animate,animation,loop,ambient'],
] as const

function layerItems(layer: Layer): QuickAddItem[] {
  const { id, visible } = layer
  const item = itemIn('Layer')
  const toggleVisible = () => {
    getState().updateLayer(id, { visible: !visible })
    getState().pushHistory(true)
  }
  const sections = sectionsFor(layer).map(({ key }) => key)
  const hasBox = layer.type !== 'group' && layer.type !== 'adjustment'
  return [
    ...panels
      .filter(([key]) => sections.includes(key))
      .map(([key, label, words]) => item(`panel:${key}`, label, words, () => openSection(key))),
    ...(hasBox
      ? [
          item('free-distort', 'Free Distort', 'corner pin,perspective,skew,warp', () =>
            openLayerMode('_distortEditLayerId', id),
          ),
          item('edit-feather', 'Edge Feather', 'fade,soft edge,vignette', () =>
            openLayerMode('_featherEditLayerId', id),
          ),
          item('flip-horizontal', 'Flip Horizontal', 'mirror', () => getState().flipLayers('horizontal', [id])),
          item('flip-vertical', 'Flip Vertical', 'mirror,upside down', () => getState().flipLayers('vertical', [id])),
        ]
      : []),
    item('bring-forward', 'Bring Forward', 'order,arrange,up', () => getState().bringForward(id)),
    item('send-backward', 'Send Backward', 'order,arrange,down', () => getState().sendBackward(id)),
    item('toggle-visible', visible ? 'Hide Layer' : 'Show Layer', 'visibility,eye', toggleVisible),
  ]
}

const textRoles = { heading: 'title,headline', subheading: '', body: '', reference: 'verse', caption: '' }

function newLayerItems({ swatches }: EditorState): QuickAddItem[] {
  const item = itemIn('New Layer')
  const components = Object.values(swatches).filter(({ kind }) => kind === 'component')
  return [
    item('new:text', 'Text', 'type,words', addPlainText),
    ...Object.entries(textRoles).map(([role, words]) =>
      item(`new:role:${role}`, builtInRoleLabel(role) || role, `text,theme,${words}`, () => addRoleText(role)),
    ),
    item('new:image', 'Image…', 'photo,picture,media,browse', addPickedImage),
    item('new:group', 'Group', 'folder,container', addEmptyGroup),
    item('new:frame', 'Frame', 'container,clip,artboard', addEmptyFrame),
    item('new:input', 'Input Field', 'form,answer,phone', addInputField),
    ...components.map(({ id, name }) =>
      itemIn('Components')(`new:component:${id}`, name, '', () => getState().insertComponentInstance(id)),
    ),
    ...openTemplateLibrary().userTemplates.map((template) =>
      itemIn('My Templates')(`template:${template.id}`, template.name, '', () => tryTemplate(template)),
    ),
    ...Object.entries(adjustmentLayerKinds).map(([kind, { label, hint }]) =>
      itemIn('Adjustment Layer')(`new:adjustment:${kind}`, label, hint, () => addAdjustmentLayer(kind)),
    ),
  ]
}

/** With one layer chosen, what can be done with it comes first. */
export function listQuickAddItems(state: EditorState): QuickAddItem[] {
  const [layer, other] = listOutermost(placeLayers(state.layers).tree, state.selectedLayerIds)
  if (!layer || other) return newLayerItems(state)
  return [...layerItems(layer), ...newLayerItems(state), ...paintItems(layer)]
}
