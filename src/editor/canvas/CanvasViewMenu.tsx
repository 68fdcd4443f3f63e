import VisibilityOutlined from '@mui/icons-material/VisibilityOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import Divider from '@mui/material/Divider'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Popover, { type PopoverActions } from '@mui/material/Popover'
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { showKeys } from '../../ui/keys/chords.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { platformsFor, ratioOf, shownPlatform } from './safeAreas.ts'

const fieldLook = {
  font: 'inherit',
  color: 'text.primary',
  bgcolor: 'var(--bg-surface)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-sm)',
  px: 0.75,
  py: 0.25,
} as const
const indented = { display: 'flex', alignItems: 'center', gap: 1, pl: 4.5, pb: 0.5, fontSize: 'var(--font-size-sm)' }

type Aid = 'rulers' | 'guides' | 'grid' | 'thirds' | 'center' | 'safeArea'
const toggles = {
  rulers: 'toggleRulersVisible',
  guides: 'toggleGuidesVisible',
  grid: 'toggleGridVisible',
  thirds: 'toggleThirdsVisible',
  center: 'toggleCenterVisible',
  safeArea: 'toggleSafeAreaVisible',
} as const satisfies Record<Aid, keyof EditorState>

function Row({ aid, label, keys }: { aid: Aid; label: string; keys?: string }) {
  const isOn = useEditorStore((state) => state[`${aid}Visible`])
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 2 }}>
      <FormControlLabel
        sx={{ flex: 1, m: 0, '& .MuiFormControlLabel-label': { fontSize: 'var(--font-size-md)' } }}
        label={label}
        control={
          <Checkbox
            size="small"
            checked={isOn}
            onChange={() => useEditorStore.getState()[toggles[aid]]()}
            sx={{ p: 0.5, mr: 0.5 }}
          />
        }
      />
      {keys && <Box sx={{ color: 'text.secondary', fontSize: 'var(--font-size-sm)' }}>{showKeys(keys)}</Box>}
    </Box>
  )
}

function ClearGuides() {
  const formatId = useEditorStore((state) => state.activeFormatId)
  const count = useEditorStore((state) => state.guidesByFormat[formatId]?.length ?? 0)
  if (!count) return null
  return (
    <Button
      size="small"
      color="inherit"
      onClick={() => useEditorStore.getState().clearGuides(formatId)}
      sx={{ ml: 3.5 }}
    >
      Clear guides
    </Button>
  )
}

function GridSize() {
  const size = useEditorStore((state) => state.gridSize)
  // What is typed shows at once; the store rounds it and keeps it within its limits.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Box component="label" sx={indented}>
      Grid size
      <Box
        component="input"
        type="number"
        min={2}
        max={1000}
        value={typed ?? size}
        onChange={({ currentTarget: { value } }) => {
          setTyped(value)
          useEditorStore.getState().setGridSize(Number(value) || size)
        }}
        onBlur={() => setTyped(null)}
        sx={{ ...fieldLook, width: 64 }}
      />
      px
    </Box>
  )
}

/** The format's own words for it, which also name ratios that no whole numbers give. */
function canvasRatio(state: EditorState): string {
  const id = normalizeFormatId(state.activeFormatId)
  const format = state.availableFormats.find((one) => normalizeFormatId(one.id) === id)
  return format?.ratio || ratioOf(getActiveCanvasSize(state))
}

function PlatformChoice() {
  const ratio = useEditorStore(canvasRatio)
  const chosenId = useEditorStore((state) => state.safeAreaPlatformId)
  const platform = shownPlatform(ratio, chosenId)
  if (!platform)
    return <Box sx={{ ...indented, color: 'text.secondary' }}>No preset for this ratio ({ratio || '—'})</Box>
  return (
    <Box component="label" sx={indented}>
      Platform
      <Box
        component="select"
        value={platform.id}
        onChange={({ currentTarget: { value } }) => useEditorStore.getState().setSafeAreaPlatformId(value)}
        sx={fieldLook}
      >
        {platformsFor(ratio).map(({ id, label }) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </Box>
    </Box>
  )
}

function Rows({ onResize }: { onResize: () => void }) {
  const hasGrid = useEditorStore((state) => state.gridVisible)
  const hasSafeAreas = useEditorStore((state) => state.safeAreaVisible)
  // Higher than before, it would reach beyond the window.
  useLayoutEffect(onResize, [hasGrid, hasSafeAreas, onResize])
  return (
    <Box sx={{ p: 1.25, minWidth: 240 }}>
      <Row aid="rulers" label="Rulers" keys="Mod+R" />
      <Row aid="guides" label="Guides" keys="Mod+;" />
      <ClearGuides />
      <Row aid="grid" label="Grid" keys="Mod+'" />
      {hasGrid && <GridSize />}
      <Divider sx={{ my: 0.75 }} />
      <Row aid="thirds" label="Rule of thirds" />
      <Row aid="center" label="Center crosshair" />
      <Divider sx={{ my: 0.75 }} />
      <Row aid="safeArea" label="Safe areas" />
      {hasSafeAreas && <PlatformChoice />}
    </Box>
  )
}

const title = 'View — rulers, guides, overlays'

/** What helps to place things on the slide, and is no part of it. */
export function CanvasViewMenu() {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const popover = useRef<PopoverActions>(null)
  const place = useCallback(() => popover.current?.updatePosition(), [])
  const isAnyOn = useEditorStore((state) => (Object.keys(toggles) as Aid[]).some((aid) => state[`${aid}Visible`]))
  return (
    <>
      <IconButton
        size="small"
        title={title}
        aria-label={title}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ p: '4px', ...(isAnyOn && { color: 'var(--accent-main)', bgcolor: 'rgba(74, 158, 255, 0.14)' }) }}
      >
        <VisibilityOutlined fontSize="small" />
      </IconButton>
      <Popover
        action={popover}
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'top', horizontal: 'left' }}
        transformOrigin={{ vertical: 'bottom', horizontal: 'left' }}
        // Its keys are its own: Escape closes it, and the canvas keeps what is chosen.
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'View', sx: { mt: -1 } } }}
      >
        <Rows onResize={place} />
      </Popover>
    </>
  )
}
