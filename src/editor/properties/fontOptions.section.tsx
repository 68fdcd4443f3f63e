import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import type { ReactNode } from 'react'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import { fontAxes, fontFeatures, textLimits } from '../../text/fontOptions.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { NumberField } from '../../ui/fields/NumberField.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import type { PropertySection, SectionProps } from './section.ts'
import { Pair } from './SectionFrame.tsx'

interface FallbackFont {
  family: string
  /** Which characters it is for; all of them when absent. */
  unicodeRange?: string
}

const Heading = ({ children }: { children: ReactNode }) => (
  <Box component="h4" sx={{ m: 0, mt: 0.5, fontSize: 'var(--font-size-xs)', fontWeight: 600, color: 'text.secondary' }}>
    {children}
  </Box>
)

function Features({ layer, onTextChange, pushHistory }: SectionProps) {
  const features = (layer.text!['features'] ?? {}) as Record<string, unknown>
  return (
    <div>
      {fontFeatures.map(({ key, label }) => (
        <InspectorCheckbox
          key={key}
          label={label}
          checked={features[key] === true}
          onChange={(isOn) => {
            onTextChange({ features: { ...features, [key]: isOn } })
            pushHistory()
          }}
        />
      ))}
    </div>
  )
}

function Axes({ layer, onTextChange, pushHistory }: SectionProps) {
  const axes = (layer.text!['axes'] ?? {}) as Record<string, number>
  return (
    <Pair>
      {fontAxes.map(({ key, label, min, decimals }) => (
        <NumberField
          key={key}
          label={label}
          value={axes[key] ?? 0}
          min={min}
          decimals={decimals}
          onChange={(value) => onTextChange({ axes: { ...axes, [key]: value } })}
          onCommit={pushHistory}
        />
      ))}
    </Pair>
  )
}

function Fallbacks({ layer, onTextChange, pushHistory }: SectionProps) {
  const fonts = (layer.text!['fontFallback'] ?? []) as FallbackFont[]
  const { maxFallbackEntries: limit } = textLimits
  const write = (fontFallback: FallbackFont[]) => {
    onTextChange({ fontFallback })
    pushHistory()
  }
  const setRange = (index: number, text: string) => {
    const { family } = fonts[index]!
    write(fonts.with(index, text.trim() ? { family, unicodeRange: text.trim() } : { family }))
  }
  return (
    <>
      {fonts.map((font, index) => (
        <Box
          // Two entries may be the same.
          // eslint-disable-next-line react/no-array-index-key
          key={index}
          sx={{ display: 'grid', gap: 0.75, pb: 1, borderBottom: '1px solid var(--border-subtle)' }}
        >
          <Box sx={{ display: 'grid', gridTemplateColumns: '1fr auto', gap: 0.5 }}>
            <FontPicker value={font.family} onChange={(family) => write(fonts.with(index, { ...font, family }))} />
            <IconButton
              size="small"
              aria-label={`Remove ${font.family}`}
              onClick={() => write(fonts.toSpliced(index, 1))}
              sx={{ '&:hover': { color: 'error.main' } }}
            >
              <DeleteOutlined sx={{ fontSize: 17 }} />
            </IconButton>
          </Box>
          <CommitTextField
            label="Unicode range"
            placeholder="U+0590-05FF (blank = all)"
            value={font.unicodeRange ?? ''}
            onChange={(text) => setRange(index, text)}
          />
        </Box>
      ))}
      <Button
        size="small"
        color="inherit"
        startIcon={<Add />}
        disabled={fonts.length >= limit}
        onClick={() => write([...fonts, { family: layer.text!.fontFamily || 'Arial' }])}
        sx={{ justifySelf: 'start', '&.Mui-disabled': { opacity: 0.5, pointerEvents: 'auto', cursor: 'not-allowed' } }}
      >
        Fallback font
      </Button>
      {fonts.length >= limit && (
        <Box sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}>Max {limit} fallback fonts.</Box>
      )}
    </>
  )
}

const FontOptionsSection = (props: SectionProps) => (
  <>
    <Heading>Font Features</Heading>
    <Features {...props} />
    <Heading>Variable Axes</Heading>
    <Axes {...props} />
    <Heading>Font Fallback</Heading>
    <Fallbacks {...props} />
  </>
)

export default {
  key: 'text-font-options',
  title: 'Font options',
  order: 30,
  isFor: ({ text }) => text !== undefined,
  Section: FontOptionsSection,
} satisfies PropertySection
