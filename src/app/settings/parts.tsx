import Box from '@mui/material/Box'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import { useId, type ReactNode } from 'react'

/** What the panel is for, in one or two lines above everything else. */
export const Intro = ({ children }: { children: ReactNode }) => (
  <Typography sx={{ mb: 2.5, color: 'text.secondary', textWrap: 'pretty' }}>{children}</Typography>
)

export const Card = ({ children }: { children: ReactNode }) => (
  <Box
    sx={{
      px: 2,
      py: 1.75,
      bgcolor: 'var(--bg-elevated)',
      border: '1px solid var(--border-default)',
      borderRadius: 'var(--radius-lg)',
      '& + &': { mt: 1.5 },
    }}
  >
    {children}
  </Box>
)

interface RowProps {
  icon?: ReactNode
  title: ReactNode
  titleId?: string
  text?: ReactNode
  /** What can be done, at the right. */
  children?: ReactNode
}
export const Row = ({ icon, title, titleId, text, children }: RowProps) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
    {icon && <Box sx={{ display: 'flex', color: 'text.secondary' }}>{icon}</Box>}
    <Box sx={{ flex: 1, minWidth: 0 }}>
      <Typography id={titleId} variant="subtitle1" component="h4">
        {title}
      </Typography>
      {text && (
        <Typography variant="body2" component="div" sx={{ color: 'text.secondary', overflowWrap: 'anywhere' }}>
          {text}
        </Typography>
      )}
    </Box>
    {children && <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, flexShrink: 0 }}>{children}</Box>}
  </Box>
)

interface SwitchCardProps {
  title: string
  text: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}
export function SwitchCard({ title, text, isOn, onChange }: SwitchCardProps) {
  const titleId = useId()
  return (
    <Card>
      <Row title={title} titleId={titleId} text={text}>
        <Switch
          checked={isOn}
          onChange={(_event, next) => onChange(next)}
          slotProps={{ input: { role: 'switch', 'aria-labelledby': titleId } }}
        />
      </Row>
    </Card>
  )
}
