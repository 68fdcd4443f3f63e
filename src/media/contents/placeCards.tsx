import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { focusRing } from '../parts.tsx'

interface Props {
  icon: ReactNode
  label: string
  subtitle?: string
  onClick: () => void
}
const RowCard = ({ icon, label, subtitle, onClick, line }: Props & { line: string }) => (
  <ButtonBase
    onClick={onClick}
    sx={{
      ...focusRing,
      justifyContent: 'flex-start',
      gap: 1.5,
      px: 1.5,
      minHeight: 54,
      textAlign: 'left',
      border: `1px ${line} var(--border-strong)`,
      borderRadius: 'var(--radius-lg)',
      '&:hover': { bgcolor: 'var(--bg-elevated)', borderColor: 'var(--accent-main)' },
      '&:hover [data-shut], &:not(:hover) [data-open]': { display: 'none' },
    }}
  >
    {icon}
    <Box sx={{ minWidth: 0 }}>
      <Typography noWrap sx={{ fontWeight: 600 }}>
        {label}
      </Typography>
      <Typography noWrap variant="caption" component="p" color="text.secondary">
        {subtitle}
      </Typography>
    </Box>
  </ButtonBase>
)

export const ActionCard = (props: Props) => <RowCard {...props} line="dashed" />

const folderIcon = (
  <>
    <FolderOutlined data-shut />
    <FolderOpenOutlined data-open />
  </>
)
export const FolderCard = ({ name, count, onClick }: { name: string; count?: number; onClick: () => void }) => (
  <RowCard
    line="solid"
    icon={folderIcon}
    label={name}
    subtitle={count === undefined ? '' : counted(count, 'item')}
    onClick={onClick}
  />
)
