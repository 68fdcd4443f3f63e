import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { imageKind, planImport, type ImportKind } from './importKinds.ts'
import { advanceSeconds, transitions, type SlideShow } from './slideShow.ts'

const mostNames = 4
const namesOf = (files: readonly File[]) =>
  files
    .slice(0, mostNames)
    .map(({ name }) => name)
    .join(', ') + (files.length > mostNames ? ` and ${files.length - mostNames} more` : '')

function KindRow({
  kind: { Icon, noun, detail },
  files,
  isTaken,
}: {
  kind: ImportKind
  files: File[]
  isTaken: boolean
}) {
  return (
    <Box sx={{ display: 'flex', gap: 1.5, alignItems: 'center', opacity: isTaken ? 1 : 0.6 }}>
      <Icon color={isTaken ? 'primary' : 'inherit'} />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography>{counted(files.length, noun)}</Typography>
        <Typography variant="body2" noWrap color="textSecondary">
          {namesOf(files)}
        </Typography>
      </Box>
      <Typography variant="body2" color="textSecondary">
        {isTaken ? detail : 'Left out'}
      </Typography>
    </Box>
  )
}

const usualShow: SlideShow = { seconds: 5, transition: transitions[1]!.value }

/** Pictures alone become media. As a presentation they are also played, and only then is there something to settle. */
function PresentationSettings({
  show,
  onChange,
}: {
  show: SlideShow | null
  onChange: (show: SlideShow | null) => void
}) {
  const { seconds, transition } = show ?? usualShow
  const isOff = show === null
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
      <Typography variant="subtitle2" sx={{ gridColumn: '1 / -1' }}>
        Presentation Settings
      </Typography>
      <FormControlLabel
        sx={{ gridColumn: '1 / -1' }}
        label="Also make a presentation of them"
        control={<Checkbox size="small" />}
        checked={!isOff}
        onChange={(_event, isOn) => onChange(isOn ? usualShow : null)}
      />
      <TextField
        select
        label="Auto-advance"
        disabled={isOff}
        value={seconds}
        onChange={({ target }) => onChange({ transition, seconds: Number(target.value) })}
      >
        {advanceSeconds.map((one) => (
          <MenuItem key={one} value={one}>
            {one ? `${one} seconds` : 'Manual'}
          </MenuItem>
        ))}
      </TextField>
      <TextField
        select
        label="Transition"
        disabled={isOff}
        value={transitions.findIndex(({ value }) => value === transition)}
        onChange={({ target }) => onChange({ seconds, transition: transitions[Number(target.value)]!.value })}
      >
        {transitions.map(({ label }, at) => (
          <MenuItem key={label} value={at}>
            {label}
          </MenuItem>
        ))}
      </TextField>
    </Box>
  )
}

/** Says what becomes of dropped files, and what doesn't, before anything happens. */
export function DragDropImportSheet({ files, onClose }: { files: readonly File[]; onClose: () => void }) {
  const { rows, taken, leftOut } = planImport(files)
  const [first] = rows
  const [show, setShow] = useState<SlideShow | null>(null)
  const start = () => {
    onClose()
    first?.kind
      .run(taken, show ?? undefined)
      .catch((error: unknown) => toastService.error(`Import failed: ${errorText(error)}`))
  }
  const actions = (
    <SubmitButtons onCancel={onClose} autoFocus disabled={!first}>
      Import
    </SubmitButtons>
  )
  const areAllKnown = rows.reduce((sum, row) => sum + row.files.length, 0) === files.length
  return (
    <DialogFrame
      title={`Import ${counted(files.length, 'file')}`}
      onClose={onClose}
      onSubmit={start}
      actions={actions}
      contentSx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 2 }}
    >
      {rows.map((row) => (
        <KindRow key={row.kind.noun} {...row} isTaken={row === first} />
      ))}
      {first?.kind === imageKind && taken.length > 1 && <PresentationSettings show={show} onChange={setShow} />}
      {leftOut.length > 0 && (
        <Alert severity={first ? 'info' : 'warning'} sx={{ overflowWrap: 'anywhere' }}>
          {`Left out: ${namesOf(leftOut)}. `}
          {areAllKnown
            ? 'Drop them again afterwards.'
            : 'Presentations, songs, PSD files, documents, images and videos can be imported.'}
        </Alert>
      )}
    </DialogFrame>
  )
}
