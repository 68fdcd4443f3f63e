import VolumeOff from '@mui/icons-material/VolumeOff'
import VolumeUp from '@mui/icons-material/VolumeUp'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import Slider from '@mui/material/Slider'
import { useState } from 'react'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { listAudioOutputDevices } from '../../../../services/audio/audioInputs.ts'
import {
  destinationAudioSupport,
  outputChannelCount,
  outputMixPairs,
  routeOf,
  slideMediaSourceId,
  type DestinationAudioRoute,
} from '../../../../services/audio/audioRoutes.ts'
import { Hint, stackLook } from '../../../../ui/fields/fieldLayout.tsx'
import { wireStatsOf } from '../../sound/editorSound.ts'
import { caption, IconAction } from '../controls.tsx'
import { usePolled } from '../usePolled.ts'
import { AudioLevelMeter } from './AudioLevelMeter.tsx'
import { ChannelRoutingPopover } from './ChannelRoutingPopover.tsx'
import { isMissing, OutputDeviceField } from './OutputDeviceField.tsx'
import { useAudioSources, useDevices } from './useAudioLists.ts'

const { getState } = useEditorStore
const row = { display: 'flex', alignItems: 'center', gap: 1, fontSize: 13 }
const kindTexts: Partial<Record<OutputDestination['kind'], string>> = {
  ndi: 'The sound travels inside the NDI signal.',
  decklink: 'The sound is embedded in the SDI signal.',
  rtmp: 'The sound goes out with the stream.',
  record: 'The sound is recorded with the picture.',
  virtualcam: 'A camera carries no sound. Pick a microphone in the call instead.',
}

interface Props {
  destination: OutputDestination
  route: DestinationAudioRoute
}

function Sources({ destination: { id, label }, route }: Props) {
  const registry = useEditorStore((state) => state.audioRoutes)
  return (
    <div>
      <Box sx={{ ...row, justifyContent: 'space-between' }}>
        Sends to this output
        <ChannelRoutingPopover
          disabled={!route.audioSourceIds.length}
          title={`${label} — audio routing`}
          source={{ label: 'Program mix', channelCount: registry.mixChannelCount }}
          destination={{ label, channelCount: outputChannelCount }}
          pairs={outputMixPairs(registry, id)}
          onSetPairs={(pairs) => getState().audioSetOutputMixPairs(id, pairs)}
        />
      </Box>
      {useAudioSources().map((source) => (
        <Box key={source.id} component="label" sx={{ ...row, py: 0.25, cursor: 'pointer' }}>
          <Checkbox
            size="small"
            sx={{ p: 0.5 }}
            checked={route.audioSourceIds.includes(source.id)}
            onChange={(_, isOn) => getState().audioSetDestinationSource(id, source.id, isOn)}
            slotProps={{ input: { 'aria-label': source.label } }}
          />
          <div>
            {source.label}
            <Hint>{source.detail}</Hint>
          </div>
        </Box>
      ))}
    </div>
  )
}

function Level({ destination: { id, label }, route: { audioMuted: isMuted, audioGain } }: Props) {
  const [dragged, setDragged] = useState<number | null>(null)
  const gain = dragged ?? audioGain
  const verb = isMuted ? 'Unmute' : 'Mute'
  return (
    <Box sx={row}>
      <IconAction
        label={`${verb} ${label}`}
        tip={`${verb} this output`}
        Icon={isMuted ? VolumeOff : VolumeUp}
        color={isMuted ? 'error' : 'default'}
        onClick={() => getState().audioSetDestinationMuted(id, !isMuted)}
      />
      Level
      <Slider
        aria-label="Level"
        size="small"
        max={1}
        step={0.01}
        value={gain}
        disabled={isMuted}
        onChange={(_, level) => setDragged(level)}
        onChangeCommitted={(_, level) => {
          getState().audioSetDestinationGain(id, level)
          setDragged(null)
        }}
        sx={{ mx: 1 }}
      />
      <Box sx={{ ...caption, flex: 'none', width: 40, textAlign: 'right' }}>
        {isMuted ? 'muted' : `${Math.round(gain * 100)}%`}
      </Box>
    </Box>
  )
}

function Device({ destination: { id }, route: { audioSinkDeviceId: value } }: Props) {
  const [devices] = useDevices(listAudioOutputDevices)
  const monitorId = useEditorStore((state) => state.audioMonitorDeviceId)
  const hasFallenBack = isMissing({ devices, value: value ?? monitorId })
  return (
    <>
      <OutputDeviceField
        label="Plays out of"
        {...{ devices, value }}
        noneLabel={monitorId ? 'Program monitor (Settings)' : 'Program monitor — system default'}
        missingLabel="Chosen device not found"
        onChange={(deviceId) => getState().audioSetDestinationSinkDevice(id, deviceId)}
      />
      <Hint isWarning={hasFallenBack}>
        {hasFallenBack
          ? 'That device isn’t here right now — playing out of the system default instead.'
          : 'Set the Program monitor once in Settings ▸ Audio Devices; pick a different one here only when this screen needs it.'}
      </Hint>
    </>
  )
}

function WireWarning({ id }: { id: string }) {
  const reason = usePolled(() => wireStatsOf(id)?.audioUnavailable, 1000)
  return reason && <Hint isWarning>Audio unavailable on this output right now — the picture is unaffected.</Hint>
}

export function OutputAudioSection({ destination }: Pick<Props, 'destination'>) {
  const { id, kind, label } = destination
  const registry = useEditorStore((state) => state.audioRoutes)
  const support = destinationAudioSupport(kind)
  const props = { destination, route: routeOf(registry, destination) }
  const isWire = support === 'wire'
  return (
    <Box role="group" aria-label="Audio" sx={stackLook}>
      <Box sx={{ ...row, ...caption, fontSize: 11, textTransform: 'uppercase' }}>
        Audio
        {support !== 'unsupported' && (
          <AudioLevelMeter
            name={`Sound of ${label}`}
            sourceId={slideMediaSourceId}
            gain={props.route.audioMuted ? 0 : props.route.audioGain}
            readSinkPeakDbfs={isWire ? () => wireStatsOf(id)?.audioPeakDbfs ?? -Infinity : undefined}
          />
        )}
      </Box>
      {support === 'unsupported' ? (
        <Hint>{kindTexts[kind] ?? 'Phones and paired screens play the sound of their slides themselves.'}</Hint>
      ) : (
        <>
          {isWire && <WireWarning id={id} />}
          <Sources {...props} />
          <Hint>
            {isWire
              ? `${kindTexts[kind]} Tick what it carries; a clip muted on the slide stays silent everywhere.`
              : 'Tick what this output carries. A clip muted on the slide stays silent everywhere.'}
          </Hint>
          <Level {...props} />
          {!isWire && <Device {...props} />}
        </>
      )}
    </Box>
  )
}
