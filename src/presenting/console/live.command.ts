import { command } from '../../ui/commands/command.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'

const isPresenting = (state: EditorState) => state.editorMode === 'control'
const showsButtons = (state: EditorState) => state.ovcWorkspace?.ui.showButtonRow !== false
let loaded: typeof import('./index.ts') | undefined
/** The console comes with its screen: the editor starts without it. Asking again would keep each press waiting. */
const load = () => loaded ?? import('./index.ts').then((console) => (loaded = console))

export default [
  command({
    id: 'present.next',
    title: 'Next Slide',
    // Remote clickers send the page keys.
    keys: ['ArrowRight', 'PageDown'],
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcNextSlide(),
  }),
  command({
    id: 'present.previous',
    title: 'Previous Slide',
    keys: ['ArrowLeft', 'PageUp'],
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcPrevSlide(),
  }),
  command({
    id: 'present.clear-all',
    title: 'Clear All',
    keys: 'F1',
    whileTyping: true,
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcRunClear('all'),
  }),
  command({
    id: 'present.clear-slide',
    title: 'Clear Slide',
    keys: 'F2',
    whileTyping: true,
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcRunClear('slide'),
  }),
  command({
    id: 'present.clear-background',
    title: 'Clear Background',
    keys: 'F3',
    whileTyping: true,
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcRunClear('background'),
  }),
  command({
    id: 'present.clear-overlays',
    title: 'Clear Overlays',
    keys: 'F4',
    whileTyping: true,
    menuAfter: 'outputs:open',
    when: isPresenting,
    run: async () => (await load()).ovcRunClear('overlays'),
  }),
  command({
    id: 'control-toggle-buttons',
    when: isPresenting,
    isOn: showsButtons,
    run: async ({ getState }) => (await load()).ovcSetWorkspaceUi({ showButtonRow: !showsButtons(getState()) }),
  }),
]
