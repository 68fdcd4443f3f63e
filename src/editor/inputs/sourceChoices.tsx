import Box from '@mui/material/Box'
import TextField from '@mui/material/TextField'
import { Fragment, useEffect, useState } from 'react'
import type { CaptureSource } from '../../../bridge/areas/liveInputs.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  enumerateMediaDevices,
  probeMediaPermissions,
  type MediaDevice,
} from '../../services/liveInputs/mediaDevices.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { explainScreenRefusal } from '../../ui/notices/screenRefusal.ts'
import { SystemSettingsButton } from '../../ui/notices/SystemSettingsButton.tsx'
import { liveOutputCaptureWarning } from './captureWarning.ts'
import { iconOfInput } from './inputKinds.tsx'
import { NdiSourcePicker } from './NdiSourcePicker.tsx'
import { CollapsibleGroupHeader, SourceOptionCard } from './sourceCards.tsx'

/** The `opts` of an input. */
export type SourceOptions = Record<string, string>
export interface ChoiceProps {
  value: SourceOptions | undefined
  onChange: (value: SourceOptions) => void
}

/** Asks for access only when the cameras don't tell their names without it. */
async function findCameras(): Promise<{ cameras: MediaDevice[]; isDenied: boolean }> {
  const { videoInputs, videoLabelsAvailable } = await enumerateMediaDevices()
  if (videoLabelsAvailable || !videoInputs.length) return { cameras: videoInputs, isDenied: false }
  const { video } = await probeMediaPermissions()
  return { cameras: (await enumerateMediaDevices()).videoInputs, isDenied: video === 'denied' }
}

export function CameraChoice({ value, onChange }: ChoiceProps) {
  const [found, setFound] = useState<Awaited<ReturnType<typeof findCameras>> | null>(null)
  useEffect(() => {
    const look = () => void findCameras().then(setFound)
    look()
    navigator.mediaDevices?.addEventListener('devicechange', look)
    return () => navigator.mediaDevices?.removeEventListener('devicechange', look)
  }, [])
  if (!found) return <Hint>Looking for cameras…</Hint>
  if (found.isDenied) return <Hint isWarning>Camera access is not allowed. Allow it in your system’s settings.</Hint>
  if (!found.cameras.length) return <Hint>No camera found. One that you plug in appears here.</Hint>
  return found.cameras.map((camera, index) => (
    <SourceOptionCard
      key={camera.deviceId}
      icon={iconOfInput('webcam')}
      label={camera.label || `Camera ${index + 1}`}
      isChosen={camera.deviceId === value?.['deviceId']}
      onClick={() => onChange({ ...camera })}
    />
  ))
}

const thumbnailLook = { flexShrink: 0, width: 80, height: 45, objectFit: 'contain', bgcolor: '#000' } as const

function CaptureRefusal({ message }: { message: string }) {
  const refusal = explainScreenRefusal(message)
  const onRestart = () => void globalThis.desktopAPI?.permissions.relaunch()
  return (
    <>
      <Hint isWarning>{refusal?.body ?? message}</Hint>
      {refusal?.kind === 'stale' && <QuietButton onClick={onRestart}>Restart Hesk Editor</QuietButton>}
      {refusal?.kind === 'denied' && <SystemSettingsButton pane="screen" />}
    </>
  )
}

export function CaptureChoice({ value, onChange }: ChoiceProps) {
  const [sources, setSources] = useState<CaptureSource[] | null>(null)
  const [refusal, setRefusal] = useState('')
  const [folded, setFolded] = useState<Record<string, boolean>>({})
  const destinations = useEditorStore((state) => state.ovcWorkspace?.destinations)
  useEffect(() => {
    Promise.resolve(globalThis.desktopAPI?.liveInputs.listSources({ thumbnailWidth: 160 }) ?? []).then(
      setSources,
      (error: Error) => setRefusal(error.message),
    )
  }, [])
  if (refusal) return <CaptureRefusal message={refusal} />
  if (!sources) return <Hint>Looking for screens and windows…</Hint>
  if (!sources.length) return <Hint>No screen or window can be captured here.</Hint>
  const chosen = sources.find(({ id }) => id === value?.['sourceId'])
  const warning = liveOutputCaptureWarning(chosen, destinations ?? [])
  const cardOf = (source: CaptureSource) => (
    <Fragment key={source.id}>
      <SourceOptionCard
        icon={
          source.thumbnailDataUrl ? (
            <Box component="img" alt="" src={source.thumbnailDataUrl} sx={thumbnailLook} />
          ) : (
            iconOfInput('display')
          )
        }
        label={source.name || 'Untitled window'}
        isChosen={source === chosen}
        onClick={() => onChange({ sourceId: source.id, sourceName: source.name })}
      />
      {source === chosen && warning && <Hint isWarning>{warning}</Hint>}
    </Fragment>
  )
  return ['Screens', 'Windows'].map((label) => {
    const own = sources.filter(({ isScreen }) => isScreen === (label === 'Screens'))
    const onToggle = () => setFolded({ ...folded, [label]: !folded[label] })
    return (
      <Fragment key={label}>
        <CollapsibleGroupHeader {...{ label, onToggle }} count={own.length} expanded={!folded[label]} />
        {!folded[label] && own.map(cardOf)}
      </Fragment>
    )
  })
}

export function NdiChoice({ value, onChange }: ChoiceProps) {
  const [isBrowsing, setIsBrowsing] = useState(false)
  const sourceName = value?.['sourceName'] ?? ''
  const pick = ({ name }: { name: string }) => {
    onChange({ sourceName: name })
    setIsBrowsing(false)
  }
  return (
    <Box sx={{ display: 'flex', gap: 1, mt: 1 }}>
      <TextField
        fullWidth
        label="NDI source name"
        value={sourceName}
        onChange={({ target }) => onChange({ sourceName: target.value })}
      />
      <QuietButton onClick={() => setIsBrowsing(true)}>Browse…</QuietButton>
      {isBrowsing && <NdiSourcePicker selectedName={sourceName} onPick={pick} onClose={() => setIsBrowsing(false)} />}
    </Box>
  )
}
