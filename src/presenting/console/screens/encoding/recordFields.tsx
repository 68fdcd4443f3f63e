import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import type { EncoderOptions } from '../../../../../bridge/areas/outputs.ts'
import { pickFolder } from '../../../../services/app/pickFolder.ts'
import { getWorkspaceRoot } from '../../../../services/app/workspaceRoot.ts'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../../ui/fields/SelectField.tsx'
import { defaultPattern, defaultRecordingsFolder } from '../../outputs/recordingName.ts'
import { caption } from '../controls.tsx'

export interface RecordOptions extends EncoderOptions {
  folder?: string
  filenamePattern?: string
  recordWithSession?: boolean
}
interface Props {
  opts: RecordOptions
  change: (patch: RecordOptions) => void
}

type Combination = Pick<EncoderOptions, 'container' | 'videoCodec' | 'proresProfile'>
const combinations: [label: string, Combination][] = [
  ['MP4 · H.264', { container: 'mp4', videoCodec: 'h264' }],
  ['MP4 · HEVC', { container: 'mp4', videoCodec: 'hevc' }],
  ['MOV · H.264', { container: 'mov', videoCodec: 'h264' }],
  ['MOV · HEVC', { container: 'mov', videoCodec: 'hevc' }],
  ['MOV · ProRes 422', { container: 'mov', videoCodec: 'prores', proresProfile: '422' }],
  ['MOV · ProRes 422 HQ', { container: 'mov', videoCodec: 'prores', proresProfile: '422hq' }],
  ['MOV · ProRes 4444', { container: 'mov', videoCodec: 'prores', proresProfile: '4444' }],
]
const encoderNames = {
  h264: /^(h264_(videotoolbox|mf)|libx264|libopenh264)$/,
  hevc: /^(hevc_(videotoolbox|mf)|libx265)$/,
  prores: /^prores_/,
}
const defaultEncoders = ['libx264']
const keyOf = ({ container = 'mp4', videoCodec = 'h264', proresProfile }: Combination) =>
  [container, videoCodec, proresProfile].join()

/** `otherwise` until the answer has come, and when none does. */
function useAnswer<Value>(ask: () => Promise<Value> | undefined, otherwise: Value): Value {
  const [answer, setAnswer] = useState(otherwise)
  useEffect(() => void ask()?.then(setAnswer, () => {}), [ask])
  return answer
}
const listEncoders = () => globalThis.desktopAPI?.orvanePopout.listEncoders()
const findDefaultFolder = async () => defaultRecordingsFolder(await getWorkspaceRoot())

export function CodecField({ opts, change }: Props) {
  const listed = useAnswer(listEncoders, defaultEncoders)
  const canMake = ({ videoCodec }: Combination) =>
    (listed.length ? listed : defaultEncoders).some((name) => encoderNames[videoCodec!].test(name))
  const offered = combinations.filter(([, one]) => canMake(one) || keyOf(one) === keyOf(opts))
  return (
    <SelectField
      label="Container & codec"
      value={keyOf(opts)}
      options={offered.map(([label, one]) => [keyOf(one), label])}
      onChange={(key) => change({ proresProfile: undefined, ...offered.find(([, one]) => keyOf(one) === key)![1] })}
    />
  )
}

export const BitrateField = ({ opts, change }: Props) => (
  <NumberField
    label="Video bitrate (kbps)"
    value={opts.videoBitrateKbps ?? 12_000}
    min={500}
    step={500}
    decimals={0}
    clamps
    onChange={(videoBitrateKbps) => change({ videoBitrateKbps })}
  />
)

const frameRates = [24, 25, 29.97, 30, 50, 59.94, 60]
export const FrameRateField = ({ opts, change, noteOn30 = '' }: Props & { noteOn30?: string }) => (
  <SelectField
    label="Frame rate"
    value={opts.fps ?? 30}
    options={frameRates.map((fps) => [fps, `${fps} fps${fps === 30 ? noteOn30 : ''}`])}
    onChange={(fps) => change({ fps })}
  />
)

export function FolderLine({ opts: { folder }, change, pickLabel }: Props & { pickLabel: string }) {
  const usual = useAnswer(findDefaultFolder, 'Recordings')
  const pick = async () => {
    const picked = await pickFolder({ title: 'Folder for recordings', from: folder ?? null })
    if (picked) change({ folder: picked })
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
      <Box sx={{ ...caption, flex: 1, minWidth: 0, color: 'text.primary', overflowWrap: 'anywhere' }}>
        {folder ?? usual}
      </Box>
      <Button size="small" onClick={() => void pick()}>
        {pickLabel}
      </Button>
      {folder && (
        <Button size="small" onClick={() => change({ folder: undefined })}>
          Default
        </Button>
      )}
    </Box>
  )
}

export const PatternField = ({ opts, change }: Props) => (
  <CommitTextField
    label="Filename pattern"
    value={opts.filenamePattern ?? defaultPattern}
    helperText="Tokens: {date} {time} {renderer} {session}"
    onChange={(filenamePattern) => change({ filenamePattern })}
  />
)
export const ProresNote = () => <Hint>ProRes quality is fixed by its profile — there is no bitrate to set.</Hint>
