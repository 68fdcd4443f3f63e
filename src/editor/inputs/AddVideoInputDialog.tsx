import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { NewVideoInput } from '../../fills/liveInput.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { stackLook } from '../../ui/fields/fieldLayout.tsx'
import { iconOfInput } from './inputKinds.tsx'
import { SourceOptionCard } from './sourceCards.tsx'
import { CameraChoice, CaptureChoice, NdiChoice, type SourceOptions } from './sourceChoices.tsx'

const kinds = {
  webcam: { label: 'Camera', name: 'Camera', sublabel: 'A webcam or a capture device', Choice: CameraChoice },
  display: { label: 'Screen or window', name: 'Screen', sublabel: 'Of this computer', Choice: CaptureChoice },
  ndi: { label: 'NDI source', name: 'NDI source', sublabel: 'Video from your network', Choice: NdiChoice },
}
type Kind = keyof typeof kinds

export function AddVideoInputDialog({ onAdded, onClose }: { onAdded: (id: string) => void; onClose: () => void }) {
  const [kind, setKind] = useState<Kind | null>(null)
  const [name, setName] = useState('')
  const [options, setOptions] = useState<SourceOptions | undefined>()
  const chooseKind = (next: Kind | null) => {
    setKind(next)
    setOptions(undefined)
  }
  // A name that was typed and deleted again is none.
  const isReady = options && (kind !== 'ndi' || options['sourceName']?.trim())
  const add = () => {
    if (!kind || !isReady) return
    const opts = kind === 'ndi' ? { sourceName: options['sourceName']!.trim() } : options
    const input = { kind, name: name.trim() || kinds[kind].name, effects: [], opts }
    onAdded(useEditorStore.getState().addVideoInput(input as unknown as NewVideoInput))
  }
  const chosen = kind && kinds[kind]
  return (
    <DialogFrame
      title="Add video input"
      subtitle={chosen?.label}
      maxWidth="xs"
      onClose={onClose}
      onSubmit={add}
      contentSx={{ ...stackLook, gap: 1, alignContent: 'start' }}
      actions={
        <>
          <QuietButton onClick={kind ? () => chooseKind(null) : onClose}>{kind ? 'Back' : 'Cancel'}</QuietButton>
          <MainButton type="submit" disabled={!isReady}>
            Add
          </MainButton>
        </>
      }
    >
      {chosen ? (
        <>
          <chosen.Choice value={options} onChange={setOptions} />
          <TextField
            label="Name"
            value={name}
            placeholder={chosen.name}
            onChange={({ target }) => setName(target.value)}
            slotProps={{ inputLabel: { shrink: true } }}
            sx={{ mt: 1 }}
          />
        </>
      ) : (
        Object.entries(kinds).map(([key, { label, sublabel }]) => (
          <SourceOptionCard
            key={key}
            {...{ label, sublabel }}
            icon={iconOfInput(key)}
            onClick={() => chooseKind(key as Kind)}
          />
        ))
      )}
    </DialogFrame>
  )
}
