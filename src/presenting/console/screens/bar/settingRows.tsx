import Box from '@mui/material/Box'
import Switch from '@mui/material/Switch'
import type { ReactNode } from 'react'

export const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box
    sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 2, minHeight: 36, fontSize: 13 }}
  >
    {label}
    {children}
  </Box>
)
export const Toggle = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => unknown }) => (
  <Row label={label}>
    <Switch
      size="small"
      checked={isOn}
      onChange={(_, checked) => set(checked)}
      slotProps={{ input: { 'aria-label': label } }}
    />
  </Row>
)
