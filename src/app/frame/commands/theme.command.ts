import { command } from '../../../ui/commands/command.ts'
import { activeThemeId } from '../../../hooks/editorStore/ports.ts'
import { framePorts } from '../../../ui/requests/framePorts.ts'
import { editTheme } from '../../../projects/files/openProject.ts'
import { reThemeTarget } from '../../../projects/files/reThemeTarget.ts'

export default [
  command({
    id: 'theme:edit-current',
    when: (state) => Boolean(activeThemeId(state)),
    run: ({ getState }) => editTheme(getState, activeThemeId(getState())!),
  }),
  command({
    id: 'theme:presented',
    title: 'Change Theme of the Presentation...',
    menuAfter: 'theme:switch',
    isThere: () => framePorts().chooseThemeFor !== null,
    when: (state) => reThemeTarget(state) !== null,
    disabledReason: (state) => reThemeTarget(state)?.disabledReason ?? null,
    run: ({ getState }) => framePorts().chooseThemeFor!(reThemeTarget(getState())!.fileId),
  }),
]
