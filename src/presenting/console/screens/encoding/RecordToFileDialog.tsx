import { useState } from 'react'
import { MainButton, QuietButton } from '../../../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../../../ui/dialogs/DialogFrame.tsx'
import { stackLook } from '../../../../ui/fields/fieldLayout.tsx'
import type { DestinationSeed } from '../../outputs/destinationKinds.ts'
import { defaultPattern } from '../../outputs/recordingName.ts'
import { NotedSwitch } from '../kinds/kindFields.tsx'
import {
  BitrateField,
  CodecField,
  FolderLine,
  FrameRateField,
  PatternField,
  ProresNote,
  type RecordOptions,
} from './recordFields.tsx'

const usual: RecordOptions = {
  container: 'mp4',
  videoCodec: 'h264',
  videoBitrateKbps: 12_000,
  fps: 30,
  filenamePattern: defaultPattern,
  recordWithSession: true,
}

export function RecordToFileDialog({
  onCreate,
  onClose,
}: {
  onCreate: (seed: DestinationSeed) => void
  onClose: () => void
}) {
  const [opts, setOpts] = useState(usual)
  const fields = { opts, change: (patch: RecordOptions) => setOpts((before) => ({ ...before, ...patch })) }
  const create = () => {
    onCreate({ opts: { ...opts } })
    onClose()
  }
  return (
    <DialogFrame
      title="Record to file"
      onClose={onClose}
      contentSx={{ ...stackLook, gap: 1.25 }}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton onClick={create}>Create</MainButton>
        </>
      }
    >
      <CodecField {...fields} />
      {opts.videoCodec === 'prores' ? <ProresNote /> : <BitrateField {...fields} />}
      <FrameRateField {...fields} noteOn30=" (match renderer)" />
      <FolderLine {...fields} pickLabel="Choose…" />
      <PatternField {...fields} />
      <NotedSwitch
        label="Record with the session"
        note="Starts recording when you go live and finalizes the file when the session ends. Turn off to arm and stop this recording by hand instead."
        checked={opts.recordWithSession !== false}
        onChange={(recordWithSession) => fields.change({ recordWithSession })}
      />
    </DialogFrame>
  )
}
