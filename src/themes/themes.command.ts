import { command } from '../ui/commands/command.ts'
import type { EditorState } from '../hooks/editorStore/state.ts'
import { themesPanel } from './panel/panelState.ts'
import { hasEditableStyle, type ThemeDialog } from './themeDialogs.ts'

const open = async (dialog: ThemeDialog) => (await import('./themeActions.ts')).openThemeDialog(dialog)
const hasSlides = ({ slides, activeFileId }: EditorState) => activeFileId !== null && slides.length > 0

export default [
  command({ id: 'theme:new', run: () => open({ kind: 'new' }) }),
  command({ id: 'new-theme', run: () => open({ kind: 'new' }) }),
  command({
    id: 'theme:from-base',
    title: 'New Theme from Another...',
    menuAfter: 'theme:new',
    run: () => open({ kind: 'style' }),
  }),
  command({
    id: 'theme:style',
    title: 'Colors and Fonts of Theme...',
    menuAfter: 'theme:edit-current',
    when: (state) => hasEditableStyle(state.getActiveTheme()),
    run: ({ getState }) => open({ kind: 'style', themeId: getState().activeThemeId! }),
  }),
  command({ id: 'theme:switch', run: () => open({ kind: 'switch' }) }),
  command({
    id: 'theme:apply',
    title: 'Apply Theme to This File...',
    menuAfter: 'theme:switch',
    when: (state) => hasSlides(state) && state.activeThemeId !== null,
    run: ({ getState }) => getState().requestThemeApplyToFile({ confirm: true }),
  }),
  command({
    id: 'theme:templates',
    title: 'Slide from Theme Template...',
    menuAfter: 'theme:switch',
    when: ({ activeFileId, editorMode }) => activeFileId !== null && editorMode === 'design',
    run: () => open({ kind: 'templates' }),
  }),
  command({
    id: 'theme:slide-role',
    title: 'Change Role of Slide...',
    menuAfter: 'theme:switch',
    when: ({ activeSlideId }) => activeSlideId !== null,
    run: ({ getState }) => open({ kind: 'role', slideId: getState().activeSlideId! }),
  }),
  command({ id: 'theme:save-as', when: hasSlides, run: () => themesPanel.saveAsTheme() }),
  command({ id: 'theme:manage', run: themesPanel.open }),
]
