import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Link from '@mui/material/Link'
import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { openOutputsPanel } from '../../../../ui/requests/panelRequests.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { describeFormatFallback } from '../../air/renderStates.ts'
import { healthTextOf, isRealRenderer, type RendererRow } from '../../health/rendererRows.ts'
import { RendererFeedCanvas } from '../../program/RendererFeedCanvas.tsx'
import { caption, focusRing, inLowWindow, oneLine, useChoiceMenu } from '../controls.tsx'
import { badgeLook } from '../grid/badgeLook.ts'
import { screenTileEntries } from '../outputs/screenChoices.ts'
import { useRenderSourceRows } from '../outputs/useRenderSourceRows.ts'

const rail = { leastHeightPx: 44, mostHeightPx: 84, leastWidthPx: 56, gapPx: 8 }
/** `besidePx`: what the heading and the names take of its height. */
const zone = { leastHeightPx: 72, mostHeightPx: 240, leastWidthPx: 96, besidePx: 52 }
const emptyTexts = {
  rail: 'Add a confidence monitor or Orvane in Outputs and it shows up here.',
  zone: 'No screens yet — add one in Outputs and it shows up here.',
}

const zoneHeight = (heightPx: number) =>
  Math.round(Math.min(zone.mostHeightPx, Math.max(zone.leastHeightPx, heightPx - zone.besidePx)))
/** The greatest at which all fit on one line. */
function fitHeight(rows: readonly RendererRow[], widthPx: number): number {
  const widthAt = (height: number) =>
    rows.reduce((sum, { aspect }) => sum + Math.max(Math.round(height * aspect), rail.leastWidthPx) + rail.gapPx, 0)
  let height = rail.mostHeightPx
  while (height > rail.leastHeightPx && widthAt(height) - rail.gapPx > widthPx) height--
  return height
}

/** Over a screen's picture, while that doesn't reach the room. */
export const HealthOverlay = ({ row }: { row: RendererRow }) =>
  row.health === 'stalled' && (
    <Box
      role="alert"
      sx={{
        position: 'absolute',
        inset: 'auto 0 0',
        px: 0.75,
        py: 0.25,
        fontSize: 11,
        color: '#ffffff',
        bgcolor: '#a8302a',
      }}
    >
      {healthTextOf(row)}
    </Box>
  )

const formatBadge = { ...badgeLook, position: 'absolute', top: 3, left: 3, fontSize: 9, lineHeight: '14px' }

function RendererFeedTile({ row, height, leastWidth }: { row: RendererRow; height: number; leastWidth: number }) {
  const { rendererId, label, aspect, health } = row
  const state = useEditorStore(({ ovcFeedRenderStates }) => ovcFeedRenderStates[rendererId] ?? null)
  const [openMenu, menu] = useChoiceMenu(() => screenTileEntries(row))
  const fallback = row.source && describeFormatFallback(row.source)
  const width = Math.round(height * aspect)
  const light = {
    live: livePalette.success,
    assigned: livePalette.accent,
    stalled: livePalette.error,
    'not-armed': '#66666e',
  }[health]
  return (
    <>
      <ButtonBase
        data-testid="renderer-feed-tile"
        data-renderer-id={rendererId}
        data-renderer-intent={row.intentLabel}
        data-feed-health={health}
        data-feed-aspect={aspect.toFixed(4)}
        aria-label={`Focus ${label} in Outputs`}
        title={[label, row.formatLabel, row.caption, fallback?.detail, healthTextOf(row)].filter(Boolean).join('\n')}
        onClick={() => openOutputsPanel(isRealRenderer(row) ? { renderSourceId: rendererId } : undefined)}
        onContextMenu={openMenu}
        sx={{
          flex: 'none',
          display: 'block',
          width: Math.max(width, leastWidth),
          borderRadius: '4px',
          ...focusRing,
        }}
      >
        <Box
          sx={{
            position: 'relative',
            width,
            height,
            mx: 'auto',
            overflow: 'hidden',
            bgcolor: '#000000',
            borderRadius: '4px',
            outline: `1px solid ${health === 'stalled' ? light : 'var(--border-strong)'}`,
            '&:hover': { outlineColor: livePalette.textSecondary },
          }}
        >
          <RendererFeedCanvas
            state={state}
            tileHeightPx={Math.max(height, rail.mostHeightPx)}
            emptyLabel={width < 64 ? '' : health === 'not-armed' ? 'Not armed' : 'Waiting for content'}
          />
          {width >= 96 && <Box sx={formatBadge}>{row.formatLabel}</Box>}
          <HealthOverlay row={row} />
        </Box>
        <Box
          sx={{ ...caption, ...oneLine, mt: 0.25, fontSize: 11, ...(fallback?.warning && { color: 'warning.main' }) }}
        >
          <span aria-hidden style={{ color: light }}>
            ●{' '}
          </span>
          {label}
        </Box>
      </ButtonBase>
      {menu}
    </>
  )
}

/** When the console asks for it, the confidence monitor's picture comes into view. */
function useStageFocus(rows: readonly RendererRow[], row: RefObject<HTMLElement | null>): void {
  const token = useEditorStore((state) => state.ovcStagePreviewFocusToken)
  const at = rows.findIndex(({ intentLabel }) => intentLabel === 'Confidence Monitor')
  const focus = useEffectEvent(() =>
    row.current?.querySelectorAll('[data-testid=renderer-feed-tile]')[at]?.scrollIntoView({
      block: 'nearest',
      inline: 'nearest',
      behavior: 'smooth',
    }),
  )
  useEffect(() => {
    if (token !== null) focus()
  }, [token])
}

const ZoneHeading = () => (
  <Box sx={{ display: 'flex', justifyContent: 'space-between', fontSize: 13, fontWeight: 700 }}>
    Screens
    <Link
      component="button"
      aria-label="Open outputs"
      title="Open the outputs routing panel"
      onClick={() => openOutputsPanel()}
    >
      Outputs
    </Link>
  </Box>
)

/** What the screens show: as a panel of its own, or as a strip below the program, which it then leaves out. */
export function RendererFeedsRow({ variant = 'zone' }: { variant?: 'zone' | 'rail' }) {
  const isRail = variant === 'rail'
  const rows = useRenderSourceRows().filter(({ isProgram }) => !isRail || !isProgram)
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 })
  const element = useRef<HTMLElement>(null)
  useStageFocus(rows, element)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const [width, height] = [entry!.contentRect.width, entry!.contentRect.height].map(Math.floor) as [number, number]
      setSize((before) => (before.width === width && before.height === height ? before : { width, height }))
    })
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [])
  const tile = isRail
    ? { height: fitHeight(rows, width), leastWidth: rail.leastWidthPx }
    : { height: zoneHeight(height), leastWidth: zone.leastWidthPx }
  return (
    <Box
      ref={element}
      role="group"
      aria-label="Screens"
      data-testid="renderer-feeds-row"
      data-feeds-variant={variant}
      sx={isRail ? { flex: 'none', minWidth: 0 } : { height: '100%', minWidth: 0 }}
    >
      {!isRail && <ZoneHeading />}
      {!rows.length && (
        <Box sx={{ ...caption, ...(isRail && { [inLowWindow]: { display: 'none' } }) }}>{emptyTexts[variant]}</Box>
      )}
      <Box
        data-testid="renderer-feeds-tiles"
        sx={{ display: 'flex', gap: 1, p: rows.length && '2px', overflowX: 'auto' }}
      >
        {rows.map((row) => (
          <RendererFeedTile key={row.rendererId} row={row} {...tile} />
        ))}
      </Box>
    </Box>
  )
}
