import { command, isOnCanvas } from '../../../ui/commands/command.ts'

const formats = [
  { id: 'export-layer-svg', title: 'Export Layer as SVG', action: 'exportLayerToSvg' },
  { id: 'export-layer-png', title: 'Export Layer as PNG', action: 'exportLayerToPng' },
] as const

/** The first selected layer, with everything in it, as a file. */
export default formats.map(({ id, title, action }) =>
  command({
    id,
    title,
    menuAfter: 'generate-exports',
    when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 0,
    run: ({ getState }) => getState()[action](getState().selectedLayerIds[0]!),
  }),
)
