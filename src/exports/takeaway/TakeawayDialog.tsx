import IosShare from '@mui/icons-material/IosShare'
import NotesOutlined from '@mui/icons-material/NotesOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import ViewCarouselOutlined from '@mui/icons-material/ViewCarouselOutlined'
import CircularProgress from '@mui/material/CircularProgress'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ExportDialogFrame } from '../dialogs/ExportDialogFrame.tsx'
import { failureText } from '../../services/app/errorText.ts'
import { slidesForExport } from '../exportedSlides.ts'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { runTakeaway, type TakeawayKind, type TakeawayRequest } from './runTakeaway.ts'
import { useTakeawayDialog } from './useTakeawayDialog.ts'
import { churchNameOf, presentationNameOf, todayInWords } from '../../hooks/providers/takeawayProvider.ts'

const kinds = [
  { kind: 'pdf', label: 'PDF', Icon: PictureAsPdfOutlined },
  { kind: 'carousel', label: 'Carousel', Icon: ViewCarouselOutlined },
  { kind: 'notes', label: 'Notes', Icon: NotesOutlined },
] as const

const hasSlides = (state: EditorState) => !!state.activeFileId && slidesForExport(state, state.activeFileId).length > 0

function useTakeawayRun(onDone: () => void) {
  const [running, setRunning] = useState<TakeawayKind | null>(null)
  const [status, setStatus] = useState<{ text: string; isFailure?: boolean } | null>(null)
  const run = async (kind: TakeawayKind, request: TakeawayRequest) => {
    setRunning(kind)
    setStatus({ text: 'Building takeaway...' })
    try {
      await runTakeaway(useEditorStore.getState, kind, request, (text) => setStatus({ text }))
      setStatus(null)
      onDone()
    } catch (error) {
      const text = `Export failed: ${failureText(error, 'Unknown error')}`
      setStatus({ text, isFailure: true })
      if (!useTakeawayDialog.getState().isOpen) toastService.error(text)
    } finally {
      setRunning(null)
    }
  }
  return { running, status, run }
}

function requestOf(presentationName: string, typed: Record<'churchName' | 'churchUrl' | 'serviceTimes', string>) {
  const eventDate = todayInWords()
  const churchName = typed.churchName.trim() || presentationName
  const brand = { churchName, churchUrl: typed.churchUrl.trim(), serviceTimes: typed.serviceTimes.trim() }
  return { presentationName, eventDate, brand }
}

export function TakeawayDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const presentationName = useEditorStore(presentationNameOf)
  const brandChurchName = useEditorStore(churchNameOf)
  const canRun = useEditorStore((state) => open && hasSlides(state))
  const [typed, setTyped] = useState({ churchName: '', churchUrl: '', serviceTimes: '' })
  const { running, status, run } = useTakeawayRun(onClose)
  const [wasOpen, setWasOpen] = useState(false)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open && !typed.churchName) setTyped({ ...typed, churchName: brandChurchName })
  }
  if (!open) return null
  const field = (name: keyof typeof typed, label: string, placeholder: string) => (
    <TextField
      label={label}
      placeholder={placeholder}
      autoFocus={name === 'churchName'}
      value={typed[name]}
      onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
      slotProps={{ inputLabel: { shrink: true } }}
    />
  )
  const buttons = kinds.map(({ kind, label, Icon }) => (
    <MainButton
      key={kind}

      disabled={!canRun || running !== null}
      startIcon={running === kind ? <CircularProgress aria-hidden size={16} /> : <Icon />}
      onClick={() => run(kind, requestOf(presentationName, typed))}
    >
      {label}
    </MainButton>
  ))
  const statusLine = status && (
    <Typography role="status" sx={{ fontSize: 13, color: status.isFailure ? 'error.main' : 'text.secondary' }}>
      {status.text}
    </Typography>
  )
  const frame = { title: 'Share — Takeaway', Icon: IosShare, isBusy: false, onClose }
  return (
    <ExportDialogFrame {...frame} maxWidth="xs" status={statusLine} actions={buttons}>
      <Typography sx={{ color: 'text.secondary' }}>
        Cover, every slide, and a closing card — themed and ready to post the moment service ends.
      </Typography>
      {field('churchName', 'Church name', presentationName)}
      {field('churchUrl', 'Church URL (optional)', 'www.yourchurch.example')}
      {field('serviceTimes', 'Service times (optional)', 'Sundays 9:00 & 11:00 AM')}
    </ExportDialogFrame>
  )
}
