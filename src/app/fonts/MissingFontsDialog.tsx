import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import type { MissingFontEntry } from '../../projects/missingFonts.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'

interface RowProps {
  entry: MissingFontEntry
  replace: (family: string, replacement: string) => void
  keep: (family: string) => void
}
function MissingFontRow({ entry: { family, layerCount, suggestion }, replace, keep }: RowProps) {
  const [replacement, setReplacement] = useState(suggestion)
  const [isHandled, setHandled] = useState(false)
  const handle = (act: () => void) => () => {
    act()
    setHandled(true)
  }
  return (
    <Box
      component="li"
      sx={{
        display: 'grid',
        gridTemplateColumns: '1fr 190px auto auto',
        alignItems: 'center',
        gap: 1,
        py: 1.25,
        opacity: isHandled ? 0.45 : 1,
        '& + &': { borderTop: '1px solid var(--border-default)' },
      }}
    >
      <Box sx={{ minWidth: 0 }}>
        <Typography variant="subtitle1" component="span" noWrap title={family} sx={{ display: 'block' }}>
          {family}
        </Typography>
        <Typography variant="body2" component="span" sx={{ color: 'text.secondary' }}>
          {`${layerCount} ${layerCount === 1 ? 'layer' : 'layers'}`}
        </Typography>
      </Box>
      <FontPicker value={replacement} onChange={setReplacement} />
      <Button color="inherit" disabled={isHandled} aria-label={`Keep ${family}`} onClick={handle(() => keep(family))}>
        Keep
      </Button>
      <Button
        variant="outlined"
        disabled={isHandled}
        aria-label={`Replace ${family}`}
        onClick={handle(() => replace(family, replacement))}
      >
        Replace
      </Button>
    </Box>
  )
}

interface Props extends Omit<RowProps, 'entry'> {
  entries: readonly MissingFontEntry[]
  onClose: () => void
}
/** A design drawn in other fonts than its own looks wrong, which nobody may learn in front of the room. */
export function MissingFontsDialog({ entries, onClose, ...actions }: Props) {
  const isOne = entries.length === 1
  return (
    <DialogFrame
      title={isOne ? 'Missing font' : 'Missing fonts'}
      onClose={onClose}
      maxWidth="sm"
      actions={<MainButton onClick={onClose}>Done</MainButton>}
    >
      <Typography sx={{ color: 'text.secondary', textWrap: 'pretty' }}>
        {`This file uses ${isOne ? 'a font' : 'fonts'} not installed here. The design won't look right until you replace ${isOne ? 'it' : 'them'} or install the original.`}
      </Typography>
      <Box component="ul" sx={{ m: 0, mt: 1.5, p: 0, listStyle: 'none' }}>
        {entries.map((entry) => (
          <MissingFontRow key={entry.family} entry={entry} {...actions} />
        ))}
      </Box>
    </DialogFrame>
  )
}
