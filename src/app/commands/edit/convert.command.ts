import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { componentIdOf } from '../../../layers/components.ts'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { command, isOnCanvas, type CommandContext } from '../../../ui/commands/command.ts'

const chosen = (state: EditorState): Layer | undefined =>
  isOnCanvas(state) ? state.layers.find((layer) => layer.id === state.selectedLayerIds[0]) : undefined
const isChosen =
  (...types: Layer['type'][]) =>
  (state: EditorState): boolean =>
    types.includes(chosen(state)?.type as Layer['type'])
const onChosen =
  (change: (state: EditorState, layerId: string) => unknown) =>
  ({ getState }: CommandContext) =>
    change(getState(), getState().selectedLayerIds[0]!)

/** What makes other layers of the first one that is selected. */
export default [
  command({
    id: 'convert-to-outlines',
    title: 'Convert to Outlines',
    menuAfter: 'edit:convert',
    startsGroup: true,
    when: isChosen('text'),
    run: onChosen((state, id) => state.convertTextLayerToOutlines(id)),
  }),
  command({
    id: 'convert-to-path',
    title: 'Convert to Path',
    menuAfter: 'edit:convert',
    when: isChosen('shape'),
    run: onChosen((state, id) => state.convertShapeLayerToPath(id)),
  }),
  command({
    id: 'convert-to-masking-group',
    title: 'Convert to Masking Group',
    menuAfter: 'edit:convert',
    when: isChosen('shape'),
    run: onChosen((state, id) => state.convertToMaskingGroupV2(id)),
  }),
  command({
    id: 'save-as-component',
    title: 'Save as Component',
    menuAfter: 'edit:convert',
    when: isChosen('group', 'frame'),
    run({ getState }) {
      const id = getState().saveSelectionAsComponent()
      if (id) toastService.success(`“${getState().swatches[id]!.name}” is now in Quick Add, under Components.`)
    },
  }),
  command({
    id: 'update-component',
    title: 'Update Component',
    menuAfter: 'edit:convert',
    when: (state) => {
      const layer = chosen(state)
      return !!layer && componentIdOf(layer) !== null
    },
    run: ({ getState }) => getState().updateComponentFromSelection(),
  }),
]
