import { expect, it } from 'vitest'
import { liveOutputCaptureWarning } from './captureWarning.ts'

const lobby = { kind: 'native-display', status: 'armed', label: 'Lobby', opts: { displayId: 7 } } as const
const popout = { ...lobby, kind: 'popout', opts: {} } as const
const screen = (id: number) => ({ id: `screen:${id}`, name: 'Screen', isScreen: true })
const window = (name: string) => ({ id: 'window:7', name, isScreen: false })

it.each([
  [screen(7), [popout, lobby], '"Lobby" is live on this screen'],
  [screen(8), [lobby], undefined],
  [screen(8), [lobby, popout], 'A live output window is open'],
  [screen(7), [{ ...lobby, status: 'arming' }], undefined],
  [window('Orvane Output'), [popout], 'This window is a live output'],
  [window('Notes'), [lobby, popout], undefined],
] as const)('warns only where an output would film itself: %o', (source, destinations, beginning) =>
  expect(liveOutputCaptureWarning(source, destinations)?.split('.')[0]).toBe(beginning),
)
