import { expect, it } from 'vitest'
import type { WindowAudioPlan } from '../../../bridge/audioPlans.ts'
import {
  buildDestinationAudioPlans,
  buildGuestAudioSinkPlan,
  buildMonitorAudioSinkPlan,
  type AudioRoutingInputs,
} from './audioPlanBuilders.ts'
import { defaultDestinationRoute, readAudioRoutes, type DestinationAudioRoute } from './audioRoutes.ts'

const all = ['slide-media', 'input:mic', 'guest:A/1']
type Output = [id: string, kind: string, route?: Partial<DestinationAudioRoute>, status?: string]
const inputsOf = (outputs: Output[], gameAudio = false): AudioRoutingInputs => ({
  gameAudio,
  monitorDeviceId: null,
  destinations: outputs.map(([id, kind, , status = 'armed']) => ({ id, kind, status })),
  registry: readAudioRoutes({
    inputDevices: [{ deviceId: 'mic', label: 'Mic', channelCount: 1 }],
    routes: outputs.map(([id, kind, route]) => ({
      ...defaultDestinationRoute({ id, kind }),
      audioSourceIds: all,
      ...route,
    })),
  }),
})
const carried = ({ sinks }: WindowAudioPlan) => sinks.map(({ id, sourceIds }) => `${id}: ${sourceIds.join(' ')}`.trim())

it.each<[string, Output[], boolean, string[]]>([
  [
    'a screen that is off',
    [['hall', 'popout', {}, 'not-armed']],
    true,
    ['program-monitor: slide-media input:mic guest:A/1 game-audio'],
  ],
  [
    'two screens on one device',
    [
      ['hall', 'popout'],
      ['foyer', 'popout'],
    ],
    false,
    ['program-monitor:', 'hall: input:mic'],
  ],
  [
    'a game, a muted screen and a muted stream',
    [
      ['hall', 'popout', { audioMuted: true }],
      ['ndi', 'ndi', { audioMuted: true }],
      ['camera', 'virtualcam'],
    ],
    true,
    ['program-monitor:', 'ndi: game-audio input:mic', 'hall: input:mic'],
  ],
])('plans the editor’s sound with %s', (_what, outputs, hasGame, sinks) => {
  expect(carried(buildMonitorAudioSinkPlan(inputsOf(outputs, hasGame), all))).toEqual(sinks)
})

it.each([
  [undefined, 'phones', []],
  [{ preview: true, admitted: false }, null, []],
  [{ preview: true, admitted: false }, 'phones', ['guest-preview']],
  [{ preview: true, admitted: true }, 'phones', ['hall', 'ndi']],
])('lets a guest with the gate %j and the preview device %s be heard on %j', (gate, previewDeviceId, sinks) => {
  const plans = buildDestinationAudioPlans(
    inputsOf([
      ['ndi', 'ndi'],
      ['hall', 'popout'],
    ]),
  )
  const plan = buildGuestAudioSinkPlan(plans, 'guest:A/1', { monitorDeviceId: null, previewDeviceId }, gate)
  expect(carried(plan)).toEqual(sinks.map((id) => `${id}: guest:A/1`))
})

it.each([{ destinationId: '' }, { audioGain: null }, { audioSinkDeviceId: 3 }, { channelMap: { a: [[0, 99]] } }])(
  'leaves out a stored route with %j',
  (fault) => {
    const sound = defaultDestinationRoute({ id: 'a', kind: 'ndi' })
    expect(readAudioRoutes({ routes: [{ ...sound, ...fault }, sound], mixChannelCount: 3 })).toMatchObject({
      routes: [sound],
      mixChannelCount: 2,
    })
  },
)
