import Box from '@mui/material/Box'
import Switch from '@mui/material/Switch'
import type { ContentFlags } from '../../../../hooks/editorStore/consoleRecords.ts'
import { contentFlagNames } from '../../outputs/contentFlags.ts'
import { contentFlagLabels } from '../../outputs/outputWords.ts'
import { caption } from '../controls.tsx'

type Place = 'screen' | 'format'
const notes: Record<keyof ContentFlags, { on: (place: Place) => string; off: string }> = {
  showOverlays: {
    on: () => 'Triggered overlays appear over the slide.',
    off: 'Triggered overlays are held back from this',
  },
  showBackgrounds: {
    on: () => 'Shows the background behind the slide.',
    off: 'Slide only — the background never reaches this',
  },
  showAnimations: {
    on: (place) =>
      place === 'screen'
        ? 'Slide transitions and text builds play on this screen.'
        : 'Text builds (word/line write-on) play on this format.',
    off: 'Text arrives instantly — no write-on animation on this',
  },
}

interface Props {
  place: Place
  content: ContentFlags
  /** In place of the usual sentence about what is off. */
  offNoteOf?: (flag: keyof ContentFlags) => string | undefined
  onChange: (flag: keyof ContentFlags, isOn: boolean) => void
}
/** What of a slide reaches one screen, or every receiver of a format. */
export function ContentSwitches({ place, content, offNoteOf, onChange }: Props) {
  const title = `Shows on this ${place}`
  const noteOf = (flag: keyof ContentFlags) =>
    content[flag] ? notes[flag].on(place) : (offNoteOf?.(flag) ?? `${notes[flag].off} ${place}.`)
  return (
    <Box role="group" aria-label={title}>
      <Box sx={{ ...caption, fontSize: 11, textTransform: 'uppercase' }}>{title}</Box>
      {contentFlagNames.map((flag) => (
        <Box
          key={flag}
          component="label"
          sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 0.5, fontSize: 13, cursor: 'pointer' }}
        >
          <Switch
            size="small"
            checked={content[flag]}
            onChange={(_, isOn) => onChange(flag, isOn)}
            slotProps={{ input: { 'aria-label': contentFlagLabels[flag] } }}
          />
          <Box sx={{ flex: 'none', width: 88 }}>{contentFlagLabels[flag]}</Box>
          <Box sx={caption}>{noteOf(flag)}</Box>
        </Box>
      ))}
    </Box>
  )
}
