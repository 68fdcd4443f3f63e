import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tooltip from '@mui/material/Tooltip'
import { changeSaveTarget, type SaveTarget } from '../saveTarget.ts'

interface Props {
  target: SaveTarget
  onChange: (target: SaveTarget) => void
}
export function SaveToLocationRow({ target, onChange }: Props) {
  const { directory, filename, displayPath } = target
  const change = async () => onChange(await changeSaveTarget(target))
  return (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        pt: 1.25,
        borderTop: 1,
        borderColor: 'divider',
        fontSize: 13,
      }}
    >
      <Box component="span" sx={{ color: 'text.secondary', flex: 'none' }}>
        Save to:
      </Box>
      <Tooltip title={directory}>
        <Box component="span" sx={{ flex: 1, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>
          {directory ? displayPath + filename : displayPath}
        </Box>
      </Tooltip>
      {directory && (
        <Button size="small" startIcon={<FolderOpenOutlined />} onClick={() => void change()}>
          Change…
        </Button>
      )}
    </Box>
  )
}
