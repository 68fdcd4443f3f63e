import { errorText } from '../../services/app/errorText.ts'
import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useState } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { DEFAULT_CANVAS_SIZE, formatPrintSize } from '../../model/canvasFormats.ts'
import { createChosenFile, sizesFor, type NewFileKind } from '../../projects/files/newFile.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'

const kinds = [
  { kind: 'presentation', label: 'Presentation', Icon: SlideshowOutlined },
  { kind: 'design', label: 'Design', Icon: BrushOutlined },
  { kind: 'document', label: 'Document', Icon: ArticleOutlined },
  { kind: 'print', label: 'Print', Icon: PrintOutlined },
  { kind: 'video', label: 'Video', Icon: MovieOutlined },
] as const

const KindChoice = ({ kind, choose }: { kind: NewFileKind; choose: (kind: NewFileKind) => void }) => (
  <ToggleButtonGroup
    exclusive
    fullWidth
    value={kind}
    aria-label="Kind of file"
    // The cursor stays in the name, which one types next.
    onMouseDown={(event) => event.preventDefault()}
    onChange={(_event, next: NewFileKind | null) => next && choose(next)}
  >
    {kinds.map(({ kind: value, label, Icon }) => (
      <ToggleButton
        key={value}
        value={value}
        sx={{ flexDirection: 'column', gap: 0.75, py: 1.5, textTransform: 'none', fontSize: 'var(--font-size-sm)' }}
      >
        <Icon sx={{ fontSize: 24 }} />
        {label}
      </ToggleButton>
    ))}
  </ToggleButtonGroup>
)

interface Props {
  kind: NewFileKind
  onClose: () => void
}
/** A name, a kind and a size: everything else can be changed later. */
export function NewFileDialog({ kind: startKind, onClose }: Props) {
  const [kind, setKind] = useState(startKind)
  const [name, setName] = useState('')
  const [sizeId, setSizeId] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const sizes = sizesFor(kind)
  const size = sizes.find(({ id }) => id === sizeId) ?? sizes[0]
  const usualName = `New ${kind}`
  const create = async () => {
    setBusy(true)
    try {
      const { width, height } = size ?? DEFAULT_CANVAS_SIZE
      await createChosenFile(name.trim() || usualName, kind, { width, height })
      onClose()
    } catch (error) {
      console.error('[NewFileDialog] Failed to create the file:', error)
      toastService.error(`Could not create the file: ${errorText(error)}`)
      setBusy(false)
    }
  }
  return (
    <DialogFrame
      title="New file"
      isBusy={isBusy}
      onClose={onClose}
      maxWidth="sm"
      onSubmit={create}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isBusy} disabled={isBusy}>
          {isBusy ? 'Creating…' : 'Create'}
        </SubmitButtons>
      }
    >
      <KindChoice kind={kind} choose={setKind} />
      <Box sx={{ display: 'grid', gap: 2, mt: 2.5 }}>
        <TextField
          autoFocus
          label="Name"
          placeholder={usualName}
          value={name}
          slotProps={{ htmlInput: { maxLength: 100 }, inputLabel: { shrink: true } }}
          onChange={(event) => setName(event.target.value)}
        />
        {size && (
          <TextField select label="Size" value={size.id} onChange={(event) => setSizeId(event.target.value)}>
            {sizes.map((format) => (
              <MenuItem key={format.id} value={format.id}>
                {`${format.label} — ${formatPrintSize(format) ?? `${format.width} × ${format.height}`}`}
              </MenuItem>
            ))}
          </TextField>
        )}
      </Box>
    </DialogFrame>
  )
}
