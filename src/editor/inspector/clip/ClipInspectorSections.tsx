import type { ReactNode } from 'react'
import Flip from '@mui/icons-material/Flip'
import Box from '@mui/material/Box'
import { describeClipPlaybackReason } from '../../../fills/clipPlayback.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { ChromaKeyPanel } from '../../../ui/colors/ChromaKeyPanel.tsx'
import { Disclosure, FieldRow, Hint } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import type { FillEditorProps } from '../fills/fillStack.ts'
import FillStackPanel from '../fills/FillStackPanel.tsx'
import { FitFields } from '../fills/ImageFillControl.tsx'
import { clipWriter, ModeField, SoundFields, SpeedField } from './clipFields.tsx'

export interface ClipProps extends FillEditorProps {
  layer: Layer
}
interface Props extends ClipProps {
  /** `duration` is 0, and `hasAudio` undefined, until they are known. */
  clipFacts: { hasAudio: boolean | undefined; duration: number }
}

function ClipPlaybackSection({ clipFacts: { hasAudio, duration }, ...props }: Props) {
  const { fill, layer, onCommit } = props
  const facts = hasAudio && duration > 0 ? { hasAudio, durationSec: duration } : undefined
  const waits = !!fill.video?.manualStart
  const startCaption = waits ? 'Off — stays on its first frame until you press Play.' : 'On — starts automatically.'
  const flipButton = (key: 'flipX' | 'flipY', name: string) => {
    const flip = () => {
      useEditorStore.getState().updateLayer(layer.id, { [key]: layer[key] ? undefined : true })
      onCommit()
    }
    return (
      <IconToggle name={name} isOn={!!layer[key]} onClick={flip}>
        <Flip sx={{ transform: key === 'flipY' ? 'rotate(90deg)' : 'none' }} />
      </IconToggle>
    )
  }
  return (
    <>
      <FieldRow label="Flip">
        <Box>
          {flipButton('flipX', 'Flip horizontal')}
          {flipButton('flipY', 'Flip vertical')}
        </Box>
      </FieldRow>
      <InspectorCheckbox
        label="Start playing when the slide goes live"
        title={startCaption.slice(0, -1)}
        checked={!waits}
        onChange={(isOn) => clipWriter(props)({ manualStart: !isOn })}
      />
      <Hint>{startCaption}</Hint>
      <ModeField {...props} facts={facts} />
      <Hint>{describeClipPlaybackReason(fill.video, layer, facts)}</Hint>
      <SpeedField {...props} />
      <FitFields {...props} />
    </>
  )
}

const ClipAudioSection = ({ clipFacts, ...props }: Props) =>
  clipFacts.hasAudio === false ? <Hint>Source has no audio track.</Hint> : <SoundFields {...props} />

const longestFadeSeconds = 5
const fadesTip =
  "Fades the video's picture in and out — it doesn't change the volume. A looping clip fades in once when its slide is triggered and never fades out."

interface FadeProps {
  label: string
  seconds: number
  maxSeconds: number
  onChange: (seconds: number) => void
  onCommit: () => void
}
const FadeRow = ({ label, seconds, maxSeconds, onChange, onCommit }: FadeProps) => (
  <div title="Fades the video's picture opacity — it doesn't change the volume.">
    <LabeledSlider {...{ label, onChange, onCommit }} min={0} max={maxSeconds} step={0.1} unit="s" value={seconds} />
  </div>
)

function FadeControls({ clipFacts: { duration }, ...props }: Props) {
  const { fadeIn = 0, fadeOut = 0 } = props.fill.video ?? {}
  const maxSeconds = Math.max(0.1, Math.min(longestFadeSeconds, duration || Infinity))
  const write = (fades: object) => clipWriter(props)({ fadeIn, fadeOut, ...fades }, false)
  const shared = { maxSeconds, onCommit: props.onCommit }
  return (
    <>
      <FadeRow {...shared} label="Fade in" seconds={fadeIn} onChange={(seconds) => write({ fadeIn: seconds })} />
      <FadeRow {...shared} label="Fade out" seconds={fadeOut} onChange={(seconds) => write({ fadeOut: seconds })} />
    </>
  )
}

const ClipSection = (props: { title: string; tooltip?: string; children: ReactNode }) => (
  <Disclosure isOpenAtFirst {...props} />
)

/** All settings of one clip but its trim and its poster. */
export function ClipInspectorSections(props: Props) {
  const { fill, layer, onCommit } = props
  return (
    <>
      <ClipSection title="PLAYBACK">
        <ClipPlaybackSection {...props} />
      </ClipSection>
      <ClipSection title="AUDIO">
        <ClipAudioSection {...props} />
      </ClipSection>
      <ClipSection title="FADE (PICTURE)" tooltip={fadesTip}>
        <FadeControls {...props} />
      </ClipSection>
      <ClipSection title="CHROMA KEY">
        <ChromaKeyPanel
          value={fill.video?.chromaKey}
          onChange={(chromaKey) => clipWriter(props)({ chromaKey }, false)}
          onCommit={onCommit}
        />
      </ClipSection>
      <ClipSection title="FILLS & EFFECTS">
        <FillStackPanel layer={layer} />
      </ClipSection>
    </>
  )
}
