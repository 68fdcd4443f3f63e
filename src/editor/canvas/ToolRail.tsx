import BackHandOutlined from '@mui/icons-material/BackHandOutlined'
import NearMeOutlined from '@mui/icons-material/NearMeOutlined'
import TextFields from '@mui/icons-material/TextFields'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import type { ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

interface Tool {
  id: string
  label: string
  hint: string
  Icon: ComponentType<{ sx?: object }>
}
const tools: readonly Tool[] = [
  { id: 'select', label: 'Select', hint: 'Choose, move and resize (V)', Icon: NearMeOutlined },
  { id: 'text', label: 'Text', hint: 'Drag a box on the slide and type (T)', Icon: TextFields },
  { id: 'pan', label: 'Hand', hint: 'Move the slide (H). Holding Space does the same.', Icon: BackHandOutlined },
]

export function ToolRail({ left }: { left: number }) {
  const active = useEditorStore((state) => state.activeTool)
  const hasSlide = useEditorStore((state) => state.activeSlideId !== null)
  return (
    <Box
      role="toolbar"
      aria-label="Tools"
      aria-orientation="vertical"
      sx={{
        position: 'absolute',
        left,
        top: '50%',
        transform: 'translateY(-50%)',
        zIndex: 9,
        display: 'grid',
        gap: 0.5,
        p: 0.5,
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-xl)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      {tools.map(({ id, label, hint, Icon }) => (
        <ButtonBase
          key={id}
          disabled={!hasSlide}
          aria-pressed={active === id}
          title={hint}
          onClick={() => useEditorStore.getState().setActiveTool(id)}
          sx={{
            flexDirection: 'column',
            gap: 0.25,
            width: 56,
            height: 52,
            borderRadius: 'var(--radius-lg)',
            fontSize: 'var(--font-size-xs)',
            color: active === id ? '#ffffff' : 'text.secondary',
            bgcolor: active === id ? 'var(--accent-main)' : 'transparent',
            '&:hover': { bgcolor: active === id ? 'var(--accent-main)' : 'var(--bg-surface)' },
            '&:focus-visible': { outline: '2px solid var(--accent-hover)', outlineOffset: 1 },
            '&.Mui-disabled': { opacity: 0.4 },
          }}
        >
          <Icon sx={{ fontSize: 22 }} />
          {label}
        </ButtonBase>
      ))}
    </Box>
  )
}
