import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import type { ReactNode } from 'react'
import {
  capoAlternatives,
  hasVersion,
  toggleVersion,
  type ChartVersion,
  type ChordChartPdfOptions,
  type DocumentPdfOptions,
} from '../pdf/pdfOptions.ts'
import { CommitTextField } from './CommitTextField.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'

interface TickProps {
  label: string
  checked: boolean
  onChange: (isOn: boolean) => void
}
export const Tick = ({ label, checked, onChange }: TickProps) => (
  <FormControlLabel
    label={label}
    control={<Checkbox size="small" checked={checked} onChange={(_event, isOn) => onChange(isOn)} sx={{ py: 0.5 }} />}
  />
)
const Ticks = ({ children }: { children: ReactNode }) => <Box sx={{ display: 'grid' }}>{children}</Box>

interface DocumentProps {
  options: DocumentPdfOptions
  onChange: (options: DocumentPdfOptions) => void
  hasSlideLinks: boolean
}
function DocumentPanel({ options, onChange, hasSlideLinks }: DocumentProps) {
  const tick = (name: 'includeSlideMarkers' | 'includeTitleHeader' | 'includePageNumbers', label: string) => (
    <Tick label={label} checked={options[name]} onChange={(isOn) => onChange({ ...options, [name]: isOn })} />
  )
  return (
    <>
      {hasSlideLinks && (
        <Section title="Slide markers">{tick('includeSlideMarkers', 'Include slide markers in the margin')}</Section>
      )}
      <Section title="Content">
        <Ticks>
          {tick('includeTitleHeader', 'Document title & metadata header')}
          {tick('includePageNumbers', 'Include page numbers')}
        </Ticks>
      </Section>
      <Section title="Footer text">
        <CommitTextField
          label="Footer text"
          placeholder="Optional"
          value={options.footerText}
          onCommit={(footerText) => onChange({ ...options, footerText })}
        />
      </Section>
    </>
  )
}

interface ChordChartProps {
  options: ChordChartPdfOptions
  onChange: (options: ChordChartPdfOptions) => void
}
function ChordChartPanel({ options, onChange }: ChordChartProps) {
  const { songKey, columns, selectedVersions } = options
  const change = (patch: Partial<ChordChartPdfOptions>) => onChange({ ...options, ...patch })
  const version = (one: ChartVersion, label: string) => (
    <Tick
      key={`${one.playKey} ${one.capoFret}`}
      label={label}
      checked={hasVersion(selectedVersions, one)}
      onChange={() => change({ selectedVersions: toggleVersion(selectedVersions, one) })}
    />
  )
  return (
    <>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, fontSize: 13 }}>
        <Box sx={{ flex: 1 }}>
          Song key: <strong>{songKey}</strong>
        </Box>
        Layout:
        <Select
          size="small"
          value={columns}
          slotProps={{ input: { 'aria-label': 'Layout' } }}
          onChange={({ target }) => change({ columns: Number(target.value) === 2 ? 2 : 1 })}
          sx={{ '& .MuiSelect-select': { py: 0.5, fontSize: 13 } }}
        >
          <MenuItem value={1}>1 col</MenuItem>
          <MenuItem value={2}>2 col</MenuItem>
        </Select>
      </Box>
      <Section title="Export versions">
        <Ticks>
          {version({ playKey: songKey, capoFret: 0 }, `Original (key of ${songKey})`)}
          {capoAlternatives(songKey).map((one) => version(one, `Play in ${one.playKey} — capo ${one.capoFret}`))}
        </Ticks>
      </Section>
      <Section title="Content">
        <Ticks>
          <Tick label="Show chords" checked={options.showChords} onChange={(showChords) => change({ showChords })} />
          <Tick
            label="Show section headers"
            checked={options.showSectionHeaders}
            onChange={(showSectionHeaders) => change({ showSectionHeaders })}
          />
        </Ticks>
      </Section>
    </>
  )
}

export type PdfPanel = 'document' | 'chordChart' | 'slides'
interface Props {
  variant: PdfPanel
  document: DocumentProps
  chordChart: ChordChartProps
  /** What slides are made of. */
  children?: ReactNode
}
/** The choices of one kind of PDF. It keeps none of them itself. */
export function ExportOptionsPanel({ variant, document, chordChart, children }: Props) {
  if (variant === 'document') return <DocumentPanel {...document} />
  if (variant === 'chordChart') return <ChordChartPanel {...chordChart} />
  return children
}
