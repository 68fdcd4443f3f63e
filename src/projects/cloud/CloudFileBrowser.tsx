import Folder from '@mui/icons-material/Folder'
import InsertDriveFileOutlined from '@mui/icons-material/InsertDriveFileOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { MouseEvent } from 'react'
import type { CloudItem } from '../../services/google/googleDriveProvider.ts'

interface Props {
  items: readonly CloudItem[]
  thumbnails: ReadonlyMap<string, string> | undefined
  selected: readonly CloudItem[]
  onPress: (item: CloudItem, event: MouseEvent) => void
}
const tileLook = {
  display: 'block',
  alignSelf: 'start',
  p: 0.75,
  border: '1px solid transparent',
  borderRadius: 1,
  '&:hover': { bgcolor: 'action.hover' },
  '&[aria-pressed=true]': { borderColor: 'primary.main', bgcolor: 'action.selected' },
  '&:focus-visible': { outline: '2px solid var(--accent-main)' },
}
const twoLines = {
  display: '-webkit-box',
  WebkitLineClamp: 2,
  WebkitBoxOrient: 'vertical',
  overflow: 'hidden',
  overflowWrap: 'anywhere',
}

function Picture({ item, url }: { item: CloudItem; url: string | undefined }) {
  if (item.type === 'folder') return <Folder color="primary" sx={{ fontSize: 48 }} />
  if (url) return <Box component="img" src={url} alt="" sx={{ width: '100%', height: '100%', objectFit: 'contain' }} />
  return (
    <>
      <InsertDriveFileOutlined sx={{ fontSize: 36 }} />
      <Typography variant="caption">{/\.(\w{1,4})$/.exec(item.name)?.[1]?.toUpperCase()}</Typography>
    </>
  )
}

export const CloudFileBrowser = ({ items, thumbnails, selected, onPress }: Props) => (
  <Box sx={{ display: 'grid', gap: 0.5, gridTemplateColumns: 'repeat(auto-fill, minmax(120px, 1fr))' }}>
    {items.map((item) => (
      <ButtonBase
        key={item.id}
        aria-label={item.name}
        aria-pressed={item.type === 'file' ? selected.includes(item) : undefined}
        onClick={(event) => onPress(item, event)}
        sx={tileLook}
      >
        <Box
          sx={{
            aspectRatio: '4 / 3',
            overflow: 'hidden',
            display: 'flex',
            flexDirection: 'column',
            alignItems: 'center',
            justifyContent: 'center',
            color: 'text.secondary',
          }}
        >
          <Picture item={item} url={thumbnails?.get(item.id)} />
        </Box>
        <Typography variant="caption" sx={twoLines}>
          {item.name}
        </Typography>
      </ButtonBase>
    ))}
  </Box>
)
