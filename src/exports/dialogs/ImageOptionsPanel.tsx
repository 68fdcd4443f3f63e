import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import { usualQuality, type ImageChoices, type ImageFormat } from '../images/slideImage.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Tick } from './ExportOptionsPanel.tsx'

export type ImageOptions = Omit<ImageChoices, 'scale'> & { withoutText: boolean }
export const usualImageOptions: ImageOptions = {
  format: 'jpg',
  quality: usualQuality,
  transparent: false,
  withoutText: false,
}
const formats: { value: ImageFormat; label: string }[] = [
  { value: 'jpg', label: 'JPG' },
  { value: 'png', label: 'PNG' },
  { value: 'webp', label: 'WebP' },
]

interface Props {
  options: ImageOptions
  onChange: (options: ImageOptions) => void
}
export function ImageOptionsPanel({ options, onChange }: Props) {
  const { format, quality, transparent, withoutText } = options
  const change = (patch: Partial<ImageOptions>) => onChange({ ...options, ...patch })
  const choose = (next: ImageFormat) => change({ format: next, transparent: transparent && next === 'png' })
  return (
    <>
      <Section title="Image format">
        <Choice label="Image format" value={format} options={formats} onChange={choose} />
      </Section>
      {format !== 'png' && (
        <Section title={`Quality: ${quality}%`}>
          <Slider
            size="small"
            aria-label="Quality"
            min={10}
            max={100}
            value={quality}
            onChange={(_event, next) => change({ quality: next as number })}
          />
        </Section>
      )}
      <Box sx={{ display: 'grid' }}>
        {format === 'png' && (
          <Tick
            label="Transparent background"
            checked={transparent}
            onChange={(isOn) => change({ transparent: isOn })}
          />
        )}
        <Tick
          label="Also a version without text"
          checked={withoutText}
          onChange={(isOn) => change({ withoutText: isOn })}
        />
      </Box>
    </>
  )
}
