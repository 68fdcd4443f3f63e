import VolumeOff from '@mui/icons-material/VolumeOff'
import VolumeUp from '@mui/icons-material/VolumeUp'
import Box from '@mui/material/Box'
import {
  describeClipPlaybackReason,
  playbackModeNames,
  resolveClipPlaybackMode,
  type ClipFacts,
} from '../../../fills/clipPlayback.ts'
import type { VideoFill } from '../../../fills/fill.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { PercentSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { patched } from '../../properties/effects/editedLayer.ts'
import type { FillEditorProps } from '../fills/fillStack.ts'

/** Writes fields of the clip; one that is undefined is taken away. */
export const clipWriter =
  ({ onUpdate }: Pick<FillEditorProps, 'onUpdate'>) =>
  (fields: Partial<VideoFill>, commit = true): void =>
    onUpdate(({ video }) => ({ video: patched(video, fields) }), commit)

const modes = optionsOf(playbackModeNames)
const rates = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2].map((rate) => [rate, `${rate}×`] as const)

export function ModeField({
  facts,
  showsLabel,
  ...props
}: FillEditorProps & { facts?: ClipFacts | undefined; showsLabel?: boolean }) {
  const { fill, layer } = props
  return (
    <SelectField
      label="Mode"
      showsLabel={showsLabel}
      title={describeClipPlaybackReason(fill.video, layer, facts)}
      value={resolveClipPlaybackMode(fill.video, layer, facts)}
      options={modes}
      onChange={(playbackMode) => {
        rendererPorts.video.setPlaybackMode(fill.id, playbackMode)
        clipWriter(props)({ playbackMode, playbackModeSource: 'user' })
      }}
    />
  )
}

export const SpeedField = (props: FillEditorProps) => (
  <SelectField
    label="Speed"
    value={props.fill.video?.playbackRate || 1}
    options={rates}
    onChange={(playbackRate) => {
      rendererPorts.video.setPlaybackRate(props.fill.id, playbackRate)
      clipWriter(props)({ playbackRate })
    }}
  />
)

/** Muting keeps the volume for later. */
export function SoundFields(props: FillEditorProps) {
  const { fill, onCommit } = props
  const { muted = true, volume = 1 } = fill.video ?? {}
  const write = (fields: { muted: boolean; volume?: number }, commit: boolean) => {
    rendererPorts.video.setVolume(fill.id, fields.volume ?? volume, fields.muted)
    clipWriter(props)(fields, commit)
  }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'auto minmax(0, 1fr)', alignItems: 'center', gap: 0.75 }}>
      <IconToggle name={muted ? 'Unmute' : 'Mute'} onClick={() => write({ muted: !muted }, true)}>
        {muted ? <VolumeOff /> : <VolumeUp />}
      </IconToggle>
      <PercentSlider
        label="Volume"
        disabled={muted}
        value={muted ? 0 : volume}
        onChange={(next) => write({ muted, volume: next }, false)}
        onCommit={onCommit}
      />
    </Box>
  )
}
