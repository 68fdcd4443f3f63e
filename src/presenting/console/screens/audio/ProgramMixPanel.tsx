import GraphicEq from '@mui/icons-material/GraphicEq'
import VolumeOff from '@mui/icons-material/VolumeOff'
import VolumeUp from '@mui/icons-material/VolumeUp'
import Box from '@mui/material/Box'
import { useState, type ComponentProps } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { audioEngine, testTone } from '../../../../services/audio/AudioEngine.ts'
import {
  auxDevicePrefix,
  mixChannelCountOptions,
  monitorSinkId,
  outputChannelCount,
  outputMixPairs,
} from '../../../../services/audio/audioRoutes.ts'
import { Section } from '../../../../ui/dialogs/Section.tsx'
import { WithButtons } from '../../../../ui/fields/fieldLayout.tsx'
import { SelectField } from '../../../../ui/fields/SelectField.tsx'
import { muteMixChannel } from '../../sound/editorSound.ts'
import { IconAction } from '../controls.tsx'
import { meterFraction } from '../../../../ui/meters/levelMeter.ts'
import { usePolled } from '../usePolled.ts'
import { meterRefreshMs } from './AudioLevelMeter.tsx'
import { channelLabel, ChannelRoutingPopover } from './ChannelRoutingPopover.tsx'
import { OutputDeviceField } from './OutputDeviceField.tsx'

const { getState } = useEditorStore
type Devices = Pick<ComponentProps<typeof OutputDeviceField>, 'devices'>

function AuxRow({ left, devices }: Devices & { left: number }) {
  const outputFromMix = useEditorStore((state) => state.audioRoutes.outputFromMix)
  const usesRow = (key: string) => outputFromMix[key]!.some(([channel]) => channel === left || channel === left + 1)
  const key = Object.keys(outputFromMix).find((one) => one.startsWith(auxDevicePrefix) && usesRow(one))
  const choose = (deviceId: string | null) => {
    if (key) getState().audioRemoveOutputMixPairs(key)
    if (deviceId)
      getState().audioSetOutputMixPairs(auxDevicePrefix + deviceId, [
        [left, 0],
        [left + 1, 1],
      ])
  }
  const value = key?.slice(auxDevicePrefix.length) ?? null
  return (
    <OutputDeviceField
      label={`Aux ${left + 1}/${left + 2} output device`}
      {...{ devices, value }}
      noneLabel="None"
      onChange={choose}
    />
  )
}

function ChannelStrip({ channel, count, db }: { channel: number; count: number; db: number }) {
  const [isSounding, setSounding] = useState(false)
  const isMuted = audioEngine.mixChannelMuted(channel)
  const verb = isMuted ? 'Unmute' : 'Mute'
  const percent = isMuted ? 0 : Math.round(meterFraction(db) * 100)
  const playTone = () => {
    audioEngine.playTestTone(channel)
    setSounding(true)
    setTimeout(() => setSounding(false), testTone.lengthMs)
  }
  return (
    <Box sx={{ display: 'grid', justifyItems: 'center', fontSize: 12 }}>
      <Box
        role="meter"
        aria-label={`Channel ${channel + 1}`}
        aria-valuenow={percent}
        sx={{ display: 'flex', alignItems: 'end', width: 8, height: 56, mb: 0.5, bgcolor: 'var(--border-strong)' }}
      >
        <Box
          style={{ height: `${percent}%` }}
          sx={{ flex: 1, bgcolor: 'primary.main', transition: 'height 90ms linear' }}
        />
      </Box>
      {channelLabel(channel, count)}
      <IconAction
        label={`${verb} channel ${channel + 1}`}
        tip={`${verb} this channel`}
        Icon={isMuted ? VolumeOff : VolumeUp}
        color={isMuted ? 'error' : 'default'}
        onClick={() => muteMixChannel(channel, !isMuted)}
      />
      <IconAction
        label={`Play test tone on channel ${channel + 1}`}
        tip="Play a 1kHz test tone on this channel"
        Icon={GraphicEq}
        disabled={isSounding}
        sx={{ '&.Mui-disabled': { color: 'primary.main' } }}
        onClick={playTone}
      />
    </Box>
  )
}

function Meters() {
  const peaks = usePolled(audioEngine.mixChannelPeaksDbfs, meterRefreshMs)
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.25, mt: 0.5 }}>
      {Array.from(peaks.keys(), (channel) => (
        <ChannelStrip key={channel} channel={channel} count={peaks.length} db={peaks[channel]!} />
      ))}
    </Box>
  )
}

export function ProgramMixPanel({ devices }: Devices) {
  const registry = useEditorStore((state) => state.audioRoutes)
  const { mixChannelCount: channelCount } = registry
  const auxStarts = Array.from({ length: Math.floor((channelCount - 2) / 2) }, (_, row) => 2 + 2 * row)
  return (
    <Section title="Program mix">
      <WithButtons>
        <SelectField
          label="Program mix channel count"
          value={channelCount}
          options={mixChannelCountOptions.map((count) => [count, `${count} channels`])}
          onChange={(count) => getState().audioSetMixChannelCount(count)}
        />
        <ChannelRoutingPopover
          buttonLabel="Program out routing…"
          title="Program mix — out of the Program monitor"
          source={{ label: 'Program mix', channelCount }}
          destination={{ label: 'Program monitor', channelCount: outputChannelCount }}
          pairs={outputMixPairs(registry, monitorSinkId)}
          onSetPairs={(pairs) => getState().audioSetOutputMixPairs(monitorSinkId, pairs)}
        />
      </WithButtons>
      {auxStarts.map((left) => (
        <AuxRow key={left} left={left} devices={devices} />
      ))}
      <Meters />
    </Section>
  )
}
