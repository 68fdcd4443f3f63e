import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { Suspense, useState } from 'react'
import { isPickedMoment, type QuickCreateField } from '../../content/quickCreate/fields.ts'
import { MediaLibraryDialog } from '../../media/index.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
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

export function QuickCreateFieldRow({ onText, ...props }: Props & { onText?: ((text: string) => void) | undefined }) {
  const { field, form, autoFocus } = props
  const { key, control, label, placeholder, help, rows = 3, isUnplaced } = field
  if (control === 'media') return <MediaField {...props} />
  const isMoment = isPickedMoment(control, form.values[key] ?? '')
  return (
    <>
      <TextField
        autoFocus={autoFocus}
        size="small"
        label={label}
        placeholder={placeholder}
        helperText={help}
        value={form.values[key] ?? ''}
        onChange={({ target: { value } }) => (onText ? onText(value) : form.fill({ [key]: value }))}
        {...(control === 'multi-line' && { multiline: true, minRows: rows, maxRows: 10 })}
        {...(isMoment && { type: control, slotProps: { inputLabel: { shrink: true } } })}
      />
      {isUnplaced && form.values[key]?.trim() && <UnplacedMark {...props} />}
    </>
  )
}
