import Close from '@mui/icons-material/Close'
import Repeat from '@mui/icons-material/Repeat'
import Box from '@mui/material/Box'
import Dialog from '@mui/material/Dialog'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useCallback, useState } from 'react'
import { playableUrl } from '../library/mediaDetails.ts'
import { useAnswer } from '../useAnswer.ts'
import { contentUrl, type ContentItem } from './contentItems.ts'

const fitted = { display: 'block', maxWidth: '88vw', maxHeight: '76vh' }

interface Props {
  item: ContentItem
  projectPath: string | null
  onClose: () => void
}
export function QuickLookOverlay({ item, projectPath, onClose }: Props) {
  const [isLooping, setLooping] = useState(true)
  const find = useCallback(async () => {
    const whole = await contentUrl(item, projectPath)
    return whole && playableUrl(whole)
  }, [item, projectPath])
  const url = useAnswer(find)
  const isVideo = item.type === 'motion'
  return (
    <Dialog
      open
      maxWidth={false}
      onClose={onClose}
      slotProps={{
        backdrop: { sx: { bgcolor: 'rgba(0, 0, 0, 0.88)' } },
        paper: {
          'aria-label': item.name,
          sx: {
            alignItems: 'center',
            color: '#fff',
            background: 'none',
            border: 0,
            boxShadow: 'none',
            borderRadius: 0,
          },
        },
      }}
    >
      {url && isVideo && <video src={url} autoPlay controls loop={isLooping} style={fitted} />}
      {url && !isVideo && <img src={url} alt={item.name} style={fitted} />}
      {url === null && <Typography sx={{ p: 6 }}>No preview available</Typography>}
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1 }}>
        <Typography sx={{ overflowWrap: 'anywhere' }}>{item.name}</Typography>
        {isVideo && (
          <IconButton
            title={isLooping ? 'Loop on' : 'Loop off'}
            color={isLooping ? 'primary' : 'inherit'}
            onClick={() => setLooping(!isLooping)}
          >
            <Repeat />
          </IconButton>
        )}
        <IconButton aria-label="Close preview" color="inherit" onClick={onClose}>
          <Close />
        </IconButton>
      </Box>
    </Dialog>
  )
}
