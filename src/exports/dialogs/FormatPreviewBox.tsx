import CropLandscape from '@mui/icons-material/CropLandscape'
import CropPortrait from '@mui/icons-material/CropPortrait'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { CanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'

interface Props {
  format: Pick<CanvasFormat, 'label' | 'width' | 'height'>
  /** Such as "From". */
  label: string
  largestSide?: number
}
/** A format in its proportions. */
export function FormatPreviewBox({ format, label, largestSide = 120 }: Props) {
  const { width, height } = format
  const scale = largestSide / Math.max(width, height)
  const Icon = width > height ? CropLandscape : CropPortrait
  return (
    <Box sx={{ display: 'grid', justifyItems: 'center', gap: 0.25, textAlign: 'center' }}>
      <Box sx={{ height: largestSide, display: 'grid', placeItems: 'center' }}>
        <Box
          sx={{
            width: width * scale,
            height: height * scale,
            display: 'grid',
            placeItems: 'center',
            border: 1,
            borderColor: 'text.disabled',
            borderRadius: 0.5,
            bgcolor: 'action.hover',
          }}
        >
          <Icon aria-hidden sx={{ color: 'text.secondary' }} />
        </Box>
      </Box>
      <Typography sx={{ mt: 0.75, fontSize: 12, color: 'text.secondary' }}>{label}</Typography>
      <Typography sx={{ fontWeight: 600 }}>{format.label}</Typography>
      <Typography sx={{ fontSize: 12, color: 'text.secondary' }}>{`${width} × ${height}`}</Typography>
    </Box>
  )
}
