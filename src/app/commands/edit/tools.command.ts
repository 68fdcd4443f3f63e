import { command, isOnCanvas } from '../command.ts'

const tool = (id: string, title: string, keys: string) =>
  command({
    id: `tool:${id}`,
    title,
    keys,
    when: (state) => isOnCanvas(state) && state.activeSlideId !== null,
    run: ({ getState }) => getState().setActiveTool(id),
  })

/** One letter each, as nobody types while the canvas has the keys. */
export default [tool('select', 'Select Tool', 'V'), tool('text', 'Text Tool', 'T'), tool('pan', 'Hand Tool', 'H')]
