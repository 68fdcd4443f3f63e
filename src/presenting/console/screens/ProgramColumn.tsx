import ArrowBack from '@mui/icons-material/ArrowBack'
import ArrowForward from '@mui/icons-material/ArrowForward'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { livePalette } from '../../../app/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { givenSlideName } from '../../../services/projectFolder/model/slides.ts'
import { ovcNextSlide, ovcPrevSlide } from '../air/stepping.ts'
import { ovcClearAll, ovcClearSlide } from '../air/clears.ts'
import { LiveVideoTransport } from './LiveVideoTransport.tsx'
import { OutputsMenu } from './OutputsMenu.tsx'
import { ControlRenderCanvas } from '../program/ControlRenderCanvas.tsx'

const { accent, error, surfaceElevated, textPrimary, textSecondary, zoneBg } = livePalette

function Program() {
  const live = useEditorStore((state) => state.ovcLiveSlide)
  const aspect = useEditorStore(({ ctrlActiveRenderState: { width, height } }) => `${width}/${height}`)
  return (
    <Box component="section" aria-label="Program">
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', height: 24, mb: 1 }}>
        <Typography component="h2" sx={{ fontSize: 13, fontWeight: 700 }}>
          Program
        </Typography>
        <Box
          role="status"
          sx={{
            px: 1,
            fontSize: 11,
            fontWeight: 700,
            lineHeight: '20px',
            borderRadius: '4px',
            color: live ? '#ffffff' : textSecondary,
            bgcolor: live ? error : surfaceElevated,
          }}
        >
          {live ? 'ON AIR' : 'Nothing on air'}
        </Box>
      </Box>
      <Box
        data-testid="live-preview-frame"
        sx={{
          aspectRatio: aspect,
          maxHeight: '34vh',
          mx: 'auto',
          overflow: 'hidden',
          bgcolor: '#000000',
          borderRadius: 'var(--radius-md)',
          outline: `2px solid ${live ? error : 'var(--border-default)'}`,
        }}
      >
        <ControlRenderCanvas />
      </Box>
      <Typography noWrap sx={{ mt: 1, minHeight: 20, fontSize: 13, color: textSecondary }}>
        {live &&
          [`${live.stepIndex + 1} of ${live.order.length}`, givenSlideName(live.entry.name)]
            .filter(Boolean)
            .join(' · ')}
      </Typography>
    </Box>
  )
}

interface ActionProps {
  name: string
  keys: string
  act: () => Promise<void>
  testId?: string
  icon?: ReactNode
  isMain?: boolean
  disabled?: boolean
}
const Action = ({ name, keys, act, testId, icon, isMain = false, disabled = false }: ActionProps) => (
  <ButtonBase
    aria-label={name}
    aria-keyshortcuts={keys}
    data-testid={testId}
    disabled={disabled}
    onClick={() => void act()}
    sx={{
      flex: 1,
      flexDirection: 'column',
      gap: 0.25,
      height: 60,
      fontSize: 15,
      fontWeight: 600,
      color: isMain ? '#ffffff' : textPrimary,
      bgcolor: isMain ? '#2570d4' : surfaceElevated,
      border: '1px solid',
      borderColor: isMain ? accent : 'var(--border-strong)',
      borderRadius: 'var(--radius-lg)',
      '&:hover': { bgcolor: isMain ? '#2e7de6' : '#33333a' },
      '&:active': { transform: 'translateY(1px)' },
      '&:focus-visible': { outline: `2px solid ${textPrimary}`, outlineOffset: 2 },
      '&.Mui-disabled': { opacity: 0.4 },
    }}
  >
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75 }}>
      {icon}
      {name}
    </Box>
    {/* The arrows are their own icons. */}
    {!icon && (
      <Box component="kbd" aria-hidden sx={{ fontFamily: 'inherit', fontSize: 11, fontWeight: 400, opacity: 0.75 }}>
        {keys}
      </Box>
    )}
  </ButtonBase>
)

const row = { display: 'flex', gap: 1.25 }

/** What the room sees, and the few buttons that change it. */
export function ProgramColumn() {
  const isEmpty = useEditorStore((state) => !state.ovcCurrentPresentationSlides.length)
  return (
    <Box
      component="aside"
      aria-label="Live controls"
      sx={{
        width: 'clamp(264px, 24vw, 360px)',
        flexShrink: 0,
        display: 'flex',
        flexDirection: 'column',
        gap: 1.25,
        p: 2,
        overflowY: 'auto',
        bgcolor: zoneBg,
        borderLeft: '1px solid var(--border-subtle)',
      }}
    >
      <Program />
      <Box data-testid="live-step-controls" sx={row}>
        <Action
          name="Previous"
          keys="ArrowLeft"
          act={ovcPrevSlide}
          testId="live-step-prev"
          icon={<ArrowBack sx={{ fontSize: 18 }} />}
          disabled={isEmpty}
        />
        <Action
          name="Next"
          keys="ArrowRight"
          act={ovcNextSlide}
          testId="live-step-next"
          icon={<ArrowForward sx={{ fontSize: 18 }} />}
          isMain
          disabled={isEmpty}
        />
      </Box>
      <LiveVideoTransport />
      <Box sx={row}>
        <Action name="Clear slide" keys="F2" act={ovcClearSlide} />
        <Action name="Clear all" keys="F1" act={ovcClearAll} />
      </Box>
      <OutputsMenu />
    </Box>
  )
}
