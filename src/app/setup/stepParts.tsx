import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { Row } from '../settings/parts.tsx'
import { StepButtons } from './StepButtons.tsx'
import type { StepProps } from './steps.ts'

export const StepHeading = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <Typography variant="h3" component="h3">
      {title}
    </Typography>
    <Typography sx={{ mt: 0.5, mb: 2, color: 'text.secondary', textWrap: 'pretty' }}>{children}</Typography>
  </>
)

interface RowProps {
  icon: ReactNode
  name: string
  detail: string
  isGood: boolean
  isFailed?: boolean
  children: ReactNode
}
/** One thing that is allowed or connected, or could be. */
export const StepRow = ({ icon, name, detail, isGood, isFailed, children }: RowProps) => (
  <Box
    role="group"
    aria-label={name}
    sx={{
      mt: 0.75,
      px: 1.5,
      py: 0.75,
      bgcolor: 'var(--bg-elevated)',
      border: 1,
      borderColor: isGood ? 'success.main' : 'divider',
      borderRadius: 'var(--radius-lg)',
    }}
  >
    <Row
      icon={<Box sx={{ display: 'flex', color: isGood ? 'success.main' : 'inherit' }}>{icon}</Box>}
      title={name}
      text={
        <Box role="status" sx={{ color: isFailed ? 'error.main' : 'inherit' }}>
          {detail}
        </Box>
      }
    >
      {children}
    </Row>
  </Box>
)

export const BackAndContinue = ({ onBack, onNext }: Pick<StepProps, 'onBack' | 'onNext'>) => (
  <StepButtons>
    <QuietButton onClick={onBack}>Back</QuietButton>
    <MainButton onClick={onNext}>Continue</MainButton>
  </StepButtons>
)
