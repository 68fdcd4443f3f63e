import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { thisComputer } from '../../../../services/app/thisComputer.ts'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import { Hint, Pair, WithButtons } from '../../../../ui/fields/fieldLayout.tsx'
import { fieldLook, inputLook, labelLook } from '../../../../ui/fields/fieldLook.ts'
import { NumberField } from '../../../../ui/fields/NumberField.tsx'
import { fieldsOf, NotedSwitch, type KindProps } from '../kinds/kindFields.tsx'
import {
  BitrateField,
  CodecField,
  FolderLine,
  FrameRateField,
  PatternField,
  type RecordOptions,
} from './recordFields.tsx'

export function RecordDestinationSettings({ destination }: KindProps) {
  const fields = fieldsOf<RecordOptions>(destination)
  const { recordingFilePath: take } = destination
  return (
    <>
      <NotedSwitch
        label="Record with the session"
        note="Starts on Go Live, finalizes on End. Off = arm and stop this recording by hand."
        checked={fields.opts.recordWithSession !== false}
        onChange={(recordWithSession) => fields.change({ recordWithSession })}
      />
      <CodecField {...fields} />
      {fields.opts.videoCodec !== 'prores' && <BitrateField {...fields} />}
      <FrameRateField {...fields} />
      <FolderLine {...fields} pickLabel="Change…" />
      <Hint>Each take is named from the pattern below, so a Sunday’s files sort themselves.</Hint>
      <PatternField {...fields} />
      <Hint>Re-arm to apply a codec or frame-rate change to the next take.</Hint>
      {take && <Hint>Latest take: {take.split(/[\\/]/).at(-1)}</Hint>}
    </>
  )
}

function useStreamKey(ref: string) {
  const keys = globalThis.desktopAPI?.streamKeys
  const [isStored, setStored] = useState(false)
  const [isReplacing, setReplacing] = useState(false)
  const [failure, setFailure] = useState('')
  useEffect(() => void keys?.has(ref).then(setStored, () => {}), [keys, ref])
  const store = async (change: Promise<{ ok: boolean; message?: string }> | undefined, isNowStored: boolean) => {
    const answer = await change?.catch(({ message }: Error) => ({ ok: false, message }))
    setFailure(answer?.message ?? '')
    if (!answer?.ok) return
    setStored(isNowStored)
    setReplacing(false)
  }
  return {
    isStored,
    isReplacing,
    failure,
    replace: () => setReplacing(true),
    save: (key: string) => void store(keys?.set(ref, key), true),
    remove: () => void store(keys?.clear(ref), false),
  }
}

function KeyEntry({ onSave }: { onSave: (key: string) => void }) {
  const [entry, setEntry] = useState('')
  const save = () => {
    if (entry.trim()) onSave(entry.trim())
    setEntry('')
  }
  return (
    <WithButtons>
      <Box component="label" sx={fieldLook}>
        <Box component="span" sx={labelLook}>
          Stream key
        </Box>
        <Box
          component="input"
          type="password"
          aria-label="Stream key"
          autoComplete="off"
          value={entry}
          onChange={({ currentTarget }) => setEntry(currentTarget.value)}
          onKeyDown={({ key }) => key === 'Enter' && save()}
          sx={inputLook}
        />
      </Box>
      <Button size="small" disabled={!entry.trim()} onClick={save}>
        Save
      </Button>
    </WithButtons>
  )
}

/** A key can be stored and removed here, but never read. */
function StreamKeyRow({ keyRef }: { keyRef: string }) {
  const { isStored, isReplacing, failure, replace, save, remove } = useStreamKey(keyRef)
  const where = `Stored in ${thisComputer()}’s keychain`
  const note = isStored
    ? `${where}. It never travels with the project.`
    : `${where} only — never in the project file, never shared.`
  return (
    <>
      {isStored && !isReplacing ? (
        <WithButtons>
          <Box sx={fieldLook}>
            <Box component="span" sx={labelLook}>
              Stream key
            </Box>
            {'•'.repeat(16)}
          </Box>
          <Button size="small" onClick={replace}>
            Replace…
          </Button>
          <Button size="small" onClick={remove}>
            Remove
          </Button>
        </WithButtons>
      ) : (
        <KeyEntry onSave={save} />
      )}
      <Hint isWarning={failure !== ''}>{failure || note}</Hint>
    </>
  )
}

export function RtmpDestinationSettings({ destination }: KindProps) {
  const fields = fieldsOf<RecordOptions & { url?: string; streamKeyRef?: string }>(destination)
  const { opts, change } = fields
  if (!opts.streamKeyRef) return null
  return (
    <>
      <CommitTextField
        label="Ingest URL"
        value={opts.url ?? ''}
        helperText="From your streaming platform — YouTube calls it the Stream URL. Re-arm to apply."
        onChange={(url) => change({ url: url.trim() })}
      />
      <StreamKeyRow key={opts.streamKeyRef} keyRef={opts.streamKeyRef} />
      <Pair>
        <BitrateField {...fields} />
        <NumberField
          label="Keyframe (sec)"
          value={opts.keyframeSeconds ?? 2}
          min={1}
          clamps
          onChange={(keyframeSeconds) => change({ keyframeSeconds })}
        />
      </Pair>
      <Hint>YouTube wants 4500–9000 kbps at 1080p and a keyframe every 2 seconds. Re-arm to apply.</Hint>
    </>
  )
}
