import Star from '@mui/icons-material/Star'
import StarBorder from '@mui/icons-material/StarBorder'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { FormatDefinition } from '../../services/packs/downloadsManifest.ts'
import type { FormProps, SubmitForm } from './submitForm.ts'
import type { FeaturedChoice } from './usePreparedPack.ts'

/** A saved choice whose picture is gone gives way to the first. */
export function withValidFeatured(form: SubmitForm, choices: readonly FeaturedChoice[]): SubmitForm {
  const pairs = choices.flatMap(({ format: { id }, options }) => {
    const option = options.find(({ path }) => path === form.featured[id]) ?? options[0]
    return option ? [[id, option.path] as const] : []
  })
  const primaryFormatId = (pairs.find(([id]) => id === form.primaryFormatId) ?? pairs[0])?.[0]
  return { ...form, featured: Object.fromEntries(pairs), primaryFormatId }
}

function fitted({ width, height }: FormatDefinition, boxWidth: number, boxHeight: number) {
  const scale = Math.min(boxWidth / width, boxHeight / height)
  return { width: Math.round(width * scale), height: Math.round(height * scale), borderRadius: 3, background: '#000' }
}
const marked = {
  borderRadius: 'var(--radius-sm)',
  '&[aria-pressed=true], &:focus-visible': { outline: '2px solid var(--accent-main)' },
}

interface TileProps extends FormProps {
  choice: FeaturedChoice
  isWorking: boolean
  isFocused: boolean
  onFocus: () => void
}
function FormatTile({ choice: { format, options }, form, change, isWorking, isFocused, onFocus }: TileProps) {
  const shown = options.find(({ path }) => path === form.featured[format.id])
  const isPrimary = form.primaryFormatId === format.id
  return (
    <Box sx={{ position: 'relative' }}>
      <ButtonBase
        aria-pressed={isFocused}
        onClick={onFocus}
        sx={{ ...marked, flexDirection: 'column', gap: 0.5, width: 92, p: 0.75 }}
      >
        <Box sx={{ display: 'grid', placeItems: 'center', width: 72, height: 48 }}>
          {shown ? (
            <img src={shown.url} alt="" style={fitted(format, 72, 48)} />
          ) : isWorking ? (
            <CircularProgress aria-hidden size={16} />
          ) : (
            '—'
          )}
        </Box>
        <Typography variant="caption" noWrap sx={{ maxWidth: '100%' }}>
          {format.label}
        </Typography>
      </ButtonBase>
      {shown && (
        <IconButton
          size="small"
          title={isPrimary ? 'Primary for website listings' : 'Set as primary for website listings'}
          onClick={() => change({ primaryFormatId: format.id })}
          sx={{ position: 'absolute', top: -6, right: -6, p: 0.25, bgcolor: 'var(--bg-paper)' }}
        >
          {isPrimary ? <Star color="warning" sx={{ fontSize: 16 }} /> : <StarBorder sx={{ fontSize: 16 }} />}
        </IconButton>
      )}
    </Box>
  )
}

export function FeaturedImages({
  choices,
  isWorking,
  form,
  change,
}: FormProps & { choices: FeaturedChoice[]; isWorking: boolean }) {
  const [focusedId, setFocusedId] = useState<string>()
  const focused = choices.find(({ format }) => format.id === focusedId) ?? choices[0]
  if (!focused) return null
  return (
    <>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {choices.map((choice) => (
          <FormatTile
            key={choice.format.id}
            {...{ choice, form, change, isWorking }}
            isFocused={choice === focused}
            onFocus={() => setFocusedId(choice.format.id)}
          />
        ))}
      </Box>
      <Box
        role="group"
        aria-label={`Picture for ${focused.format.label}`}
        sx={{ display: 'flex', gap: 0.75, p: 0.25, overflowX: 'auto' }}
      >
        {focused.options.map(({ path, label, url }) => (
          <ButtonBase
            key={path}
            title={label}
            aria-pressed={path === form.featured[focused.format.id]}
            onClick={() => change({ featured: { ...form.featured, [focused.format.id]: path } })}
            sx={{ ...marked, '&[aria-pressed=false]': { opacity: 0.5 } }}
          >
            <img src={url} alt="" style={fitted(focused.format, 56, 40)} />
          </ButtonBase>
        ))}
      </Box>
    </>
  )
}
