import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import type { WidgetConfig } from '../../hooks/home/layoutTree.ts'
import { MISSING_VALUE, useValueSource, type ItemBinding, type ValueSource } from '../../services/providers/index.ts'
import { useBindingAction, useFeedbackOverride, type FeedbackOverrideRule } from './boundValues.ts'

export interface PrimitiveConfig {
  primitiveType: 'button' | 'text'
  /** `color` is that of a text's letters, and of a button's face. */
  properties?: Partial<Record<'text' | 'color' | 'fontSize' | 'action', ValueSource>>
  /** Of the box around it. */
  layout?: { padding?: number }
  style?: { backgroundColor?: ValueSource; opacity?: ValueSource; border?: { color?: ValueSource } }
  visible?: boolean | ItemBinding | null
  feedbackOverrides?: FeedbackOverrideRule[]
}
export const asPrimitive = (config: WidgetConfig): PrimitiveConfig => config as unknown as PrimitiveConfig

const filling = {
  flex: 1,
  minHeight: 0,
  display: 'grid',
  placeItems: 'center',
  p: 1,
  overflow: 'hidden',
  textAlign: 'center',
  whiteSpace: 'pre-line',
  overflowWrap: 'anywhere',
  lineHeight: 1.15,
  fontVariantNumeric: 'tabular-nums',
} as const
export const pressedLook = {
  ...filling,
  fontWeight: 600,
  border: '1px solid var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { filter: 'brightness(1.2)' },
  '&:active': { transform: 'translateY(1px)' },
  '&:focus-visible': { outline: '2px solid var(--accent-main)' },
}

/** A button or a text whose properties are fixed, or follow a provider. */
export function WidgetPrimitive({ config }: { config: WidgetConfig }) {
  const { primitiveType, properties = {}, feedbackOverrides } = asPrimitive(config)
  const text = useValueSource(properties.text) as string | number | boolean | undefined
  const own = { color: useValueSource(properties.color), fontSize: useValueSource(properties.fontSize) }
  const { color, ...letters } = { ...own, ...useFeedbackOverride(feedbackOverrides) } as {
    color?: string
    fontSize?: number
  }
  const run = useBindingAction(properties.action)
  const words = String(text ?? MISSING_VALUE)
  if (primitiveType !== 'button') return <Box sx={{ ...filling, color, ...letters }}>{words}</Box>
  return (
    <ButtonBase
      disabled={!run}
      title={run ? undefined : 'Its action is not available'}
      // With the focus, it would take the space bar that is meant for the next slide.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => void run?.()}
      sx={{ ...pressedLook, ...letters, color: '#ffffff', bgcolor: color, opacity: run ? 1 : 0.5 }}
    >
      {words}
    </ButtonBase>
  )
}
