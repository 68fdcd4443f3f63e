import { command, isOnCanvas } from '../../../ui/commands/command.ts'

const aids = [
  // Its keys also reload the window: on the canvas they mean the rulers.
  ['rulers', 'Rulers', undefined, 'toggleRulersVisible'],
  ['guides', 'Guides', 'Mod+;', 'toggleGuidesVisible'],
  ['grid', 'Grid', "Mod+'", 'toggleGridVisible'],
] as const

/** What helps to place things on the slide. The menu beside the zoom has them all. */
export default aids.map(([aid, title, keys, toggle]) =>
  command({
    id: `view-${aid}`,
    title,
    menuAfter: 'fit-to-screen',
    ...(keys && { keys }),
    when: isOnCanvas,
    isOn: (state) => state[`${aid}Visible`],
    run: ({ getState }) => getState()[toggle](),
  }),
)
