import CropLandscape from '@mui/icons-material/CropLandscape'
import CropPortrait from '@mui/icons-material/CropPortrait'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'

interface FormatPreviewBoxProps {
  format: Pick<CanvasFormat, 'label' | 'width' | 'height'>
  label: string
  largestSidePx?: number
}
/** A format in its proportions, with its name and size. */
export function FormatPreviewBox({ format, label, largestSidePx = 120 }: FormatPreviewBoxProps) {
  const { width, height } = format
  const scale = largestSidePx / Math.max(width, height)
  const Icon = width > height ? CropLandscape : CropPortrait
  return (
    <Box sx={{ display: 'grid', justifyItems: 'center', gap: 0.5 }}>
      <Box sx={{ height: largestSidePx, display: 'grid', placeItems: 'center' }}>
        <Box
          sx={{
            width: width * scale,
            height: height * scale,
            display: 'grid',
            placeItems: 'center',
            color: 'var(--text-disabled)',
            bgcolor: 'var(--bg-elevated)',
            border: '1.5px solid var(--border-strong)',
            borderRadius: 'var(--radius-sm)',
          }}
        >
          <Icon aria-hidden />
        </Box>
      </Box>
      <Typography variant="caption" sx={{ color: 'text.secondary' }}>
        {label}
      </Typography>
      <Typography sx={{ fontWeight: 600 }}>{format.label}</Typography>
      <Typography variant="caption" sx={{ color: 'text.secondary' }}>{`${width} × ${height}`}</Typography>
    </Box>
  )
}
