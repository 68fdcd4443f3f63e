import Box from '@mui/material/Box'
import type { KeyboardEvent, PointerEvent } from 'react'
import { splitKey, type Split } from '../../hooks/home/layoutTree.ts'
import { useSurface } from './surface.ts'

const keySteps: Record<string, number> = { ArrowLeft: -0.02, ArrowUp: -0.02, ArrowRight: 0.02, ArrowDown: 0.02 }

export function Gutter({ split }: { split: Split }) {
  const { controller } = useSurface()
  const isRow = split.direction === 'horizontal'
  const resize = (ratio: number) => controller.resizeZone(splitKey(split), ratio)
  const drag = ({ currentTarget, pointerId, clientX, clientY }: PointerEvent<HTMLElement>) => {
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const { left, top, width, height } = currentTarget.parentElement!.getBoundingClientRect()
    resize(isRow ? (clientX - left) / width : (clientY - top) / height)
  }
  const step = (event: KeyboardEvent) => {
    const by = keySteps[event.key]
    if (by) resize(split.ratio + by)
  }
  return (
    <Box
      role="separator"
      tabIndex={0}
      aria-label={isRow ? 'Width of the zones' : 'Height of the zones'}
      aria-orientation={isRow ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round(split.ratio * 100)}
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onPointerMove={drag}
      onKeyDown={step}
      sx={{
        flex: '0 0 8px',
        borderRadius: 1,
        touchAction: 'none',
        userSelect: 'none',
        cursor: isRow ? 'col-resize' : 'row-resize',
        '&:hover, &:focus-visible': { bgcolor: 'var(--accent-main)', outline: 0 },
      }}
    />
  )
}
