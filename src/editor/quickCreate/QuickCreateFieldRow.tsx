import AutoAwesomeIcon from '@mui/icons-material/AutoAwesome'
import CloseIcon from '@mui/icons-material/Close'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import LinkIcon from '@mui/icons-material/Link'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { Suspense, useState } from 'react'
import { isPickedMoment, type QuickCreateField } from '../../content/quickCreate/fields.ts'
import { timerTemplate } from '../../hooks/quickCreate/slideClocks.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { MediaLibraryDialog } from '../../media/index.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import type { LocalTimer } from '../../services/timers/localTimer.ts'
import { PlanBindingButton } from './PlanBindingButton.tsx'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

interface Props {
  field: QuickCreateField
  form: QuickCreateForm
  autoFocus?: boolean
  isForOpenFile?: boolean
}

function MediaField({ field: { key, label }, form, autoFocus, isForOpenFile }: Props) {
  const media = form.media[key]
  const [isChoosing, setChoosing] = useState(false)
  const take = (chosen: PlaceableMedia) =>
    form.setMedia(key, { ...chosen, fit: media?.fit ?? 'contain', alt: media?.alt ?? '' })
  const choose = async () => {
    if (isForOpenFile) return setChoosing(true)
    // The library would put it into the open project, and the new file may go into another.
    const [file] = await pickFiles('image/*')
    const chosen = file && (await importDroppedMediaFile(file, null))
    if (chosen) take(chosen)
  }
  const thumbnail = media?.kind === 'image' && (
    <Box component="img" src={media.src} alt="" sx={{ width: 40, height: 24, objectFit: 'cover' }} />
  )
  return (
    <>
      <Button
        autoFocus={autoFocus}
        variant="outlined"
        startIcon={thumbnail || <ImageOutlined />}
        onClick={() => void choose()}
      >
        {media ? 'Change…' : `Choose ${label.toLowerCase()}…`}
      </Button>
      <Suspense fallback={null}>
        {isChoosing && <MediaLibraryDialog onSelect={take} onClose={() => setChoosing(false)} />}
      </Suspense>
      {media && (
        <>
          <ToggleButtonGroup
            exclusive
            fullWidth
            size="small"
            aria-label={`Fit of ${label}`}
            value={media.fit}
            onChange={(_event, fit: string | null) => fit && form.setMedia(key, { ...media, fit })}
          >
            <ToggleButton value="contain">Show all of it</ToggleButton>
            <ToggleButton value="cover">Fill the box</ToggleButton>
          </ToggleButtonGroup>
          <TextField
            size="small"
            label="Description (for screen readers)"
            placeholder="Optional"
            value={media.alt}
            onChange={(event) => form.setMedia(key, { ...media, alt: event.target.value })}
          />
        </>
      )}
    </>
  )
}

function UnplacedMark({ field: { key }, form }: Props) {
  const isLeftOut = form.leftOut.includes(key)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: -1 }}>
      <Chip
        size="small"
        color={isLeftOut ? 'default' : 'success'}
        variant="outlined"
        label={isLeftOut ? 'Not in this template' : 'Added to design'}
      />
      <Button size="small" onClick={() => form.setLeftOut(key, !isLeftOut)}>
        {isLeftOut ? 'Add to design' : 'Remove'}
      </Button>
    </Box>
  )
}

function TimerField({ field: { key, label }, form }: Props) {
  const timers = useEditorStore((state) => state.localTimers)
  const bind = ({ id, name }: LocalTimer) =>
    form.setValue(key, {
      literal: '',
      binding: { slug: `timer:${id}`, position: name, kind: 'generic', template: timerTemplate(id) },
    })
  return (
    <TextField
      select
      size="small"
      label={label}
      value=""
      onChange={({ target }) => bind(timers.find(({ id }) => id === target.value)!)}
    >
      {timers.map(({ id, name }) => (
        <MenuItem key={id} value={id}>
          {name}
        </MenuItem>
      ))}
      {!timers.length && <MenuItem disabled>No timers yet — add one in Present</MenuItem>}
    </TextField>
  )
}

function BoundPill({ field: { key, label }, form }: Props) {
  const { literal, binding } = form.values[key]!
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 40 }}>
      <Typography color="textSecondary">{label}</Typography>
      <Chip
        color="success"
        variant="outlined"
        icon={<LinkIcon />}
        label={[binding!.position, binding!.resolvedName].filter(Boolean).join(' — ')}
      />
      <IconButton size="small" aria-label={`Unbind ${label}`} onClick={() => form.setValue(key, { literal })}>
        <CloseIcon fontSize="small" />
      </IconButton>
    </Box>
  )
}

function ImportedMark({ field: { key, label }, form }: Props) {
  const words = form.imported[key]
  if (!words) return null
  return words === form.textOf(key) ? (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        mt: -2,
        mb: -1,
        pl: 1.75,
        color: 'text.secondary',
        fontSize: 11,
        fontStyle: 'italic',
      }}
    >
      imported
      <IconButton size="small" aria-label={`Clear imported ${label}`} onClick={() => form.fill({ [key]: '' })}>
        <CloseIcon sx={{ fontSize: 14 }} />
      </IconButton>
    </Box>
  ) : (
    <Button
      size="small"
      startIcon={<AutoAwesomeIcon />}
      onClick={() => form.fill({ [key]: words })}
      sx={{ justifySelf: 'start', maxWidth: '100%', mt: -1.5 }}
    >
      <Typography variant="inherit" noWrap>{`Use imported: ${words}`}</Typography>
    </Button>
  )
}

export function QuickCreateFieldRow({ onText, ...props }: Props & { onText?: ((text: string) => void) | undefined }) {
  const { field, form, autoFocus } = props
  const { key, control, label, placeholder, help, rows = 3, isUnplaced } = field
  if (control === 'media') return <MediaField {...props} />
  if (form.values[key]?.binding) return <BoundPill {...props} />
  if (control === 'timer') return <TimerField {...props} />
  const literal = form.textOf(key)
  const isMoment = isPickedMoment(control, literal)
  return (
    <>
      <TextField
        autoFocus={autoFocus}
        size="small"
        label={label}
        placeholder={placeholder}
        helperText={help}
        value={literal}
        onChange={({ target: { value } }) => (onText ? onText(value) : form.fill({ [key]: value }))}
        {...(control === 'multi-line' && { multiline: true, minRows: rows, maxRows: 10 })}
        {...(isMoment && { type: control, slotProps: { inputLabel: { shrink: true } } })}
      />
      <ImportedMark {...props} />
      {['single-line', 'multi-line'].includes(control) && (
        <PlanBindingButton literal={literal} onBind={(value) => form.setValue(key, value)} />
      )}
      {control === 'cta' && (
        <TextField
          size="small"
          label={`${label} link`}
          placeholder="https://"
          value={form.values[key]?.link ?? ''}
          onChange={(event) => form.setValue(key, { literal, link: event.target.value })}
        />
      )}
      {isUnplaced && (literal + (form.values[key]?.link ?? '')).trim() && <UnplacedMark {...props} />}
    </>
  )
}
