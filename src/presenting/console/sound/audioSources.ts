import type { GuestAudioGate } from '../../../../bridge/audioPlans.ts'
import { counted } from '../../../services/app/amountTexts.ts'
import { inputDeviceSourceId, slideMediaSourceId, type AudioRoutes } from '../../../services/audio/audioRoutes.ts'
import { joined } from '../../../ui/requests/joined.ts'

export interface AudioSourceRow {
  id: string
  label: string
  detail: string
}
/** What sounds for a while only; its owner keeps it up to date. */
export const passingSound = joined({
  guests: [] as (AudioSourceRow & { gate: GuestAudioGate })[],
  /** A crowd game's sound is tapped in this window. */
  gameAudio: false,
})

export const listAudioSources = ({ inputDevices }: AudioRoutes, guests: AudioSourceRow[]): AudioSourceRow[] => [
  { id: slideMediaSourceId, label: 'Slide media', detail: 'The sound of the clips on the slides' },
  ...guests,
  ...inputDevices.map(({ deviceId, label, channelCount }) => {
    return { id: inputDeviceSourceId(deviceId), label, detail: `Audio input · ${counted(channelCount, 'channel')}` }
  }),
]
