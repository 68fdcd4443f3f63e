import DesktopWindowsOutlined from '@mui/icons-material/DesktopWindowsOutlined'
import InputOutlined from '@mui/icons-material/InputOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { Fill } from '../../fills/fill.ts'
import type { Swatch, SwatchKind } from '../../fills/swatchRef.ts'
import { simpleEffectsOf } from '../../layers/styleLook.ts'
import { gradientCss } from '../../ui/colors/gradientStops.ts'

/** What a style swatch holds, as far as its pictures and its dialog read it. */
export interface StyleValue {
  font?: TextStyleFont
  fills?: Fill[]
  stroke?: {
    width?: number
    opacity?: number
    position?: string
    dashArray?: number[]
    lineCap?: string
    lineJoin?: string
    colorRef?: { literal?: string }
  }
  effects?: Record<string, unknown>
  luminanceMask?: { assetHash?: string; opacity?: number; blendMode?: string }
  adjustments?: Record<string, number>
  playbackMode?: string
  playbackRate?: number
  playback?: { loop?: boolean; muted?: boolean; rate?: number }
  cornerRadius?: number
  opacity?: number
}
export interface TextStyleFont {
  family?: string
  size?: number
  weight?: number | string
  lineHeight?: number
  letterSpacing?: number
  align?: string
}

const samples = {
  'image-style': 'linear-gradient(135deg, #f59e0b, #3b82f6)',
  'video-style': 'repeating-linear-gradient(90deg, #475569 0 6px, #94a3b8 6px 12px)',
}
function filterOf({
  brightness = 1,
  contrast = 1,
  saturation = 1,
  hueRotate = 0,
  blur = 0,
}: Record<string, number> = {}): string {
  return `brightness(${brightness}) contrast(${contrast}) saturate(${saturation}) hue-rotate(${hueRotate}deg) blur(${blur}px)`
}
function shadeOf(effects: StyleValue['effects']): string {
  const { shadow, glow, blur } = simpleEffectsOf(effects) as Partial<Record<string, Record<string, number>>>
  const shade = (x = 0, y = 0, soft = 0, tone = 0, opacity = 1) =>
    ` drop-shadow(${x}px ${y}px ${soft / 2}px rgb(${tone} ${tone} ${tone} / ${opacity}))`
  return [
    blur && ` blur(${blur['radius'] ?? 0}px)`,
    glow && shade(0, 0, glow['blur'], 255, glow['opacity']),
    shadow && shade(shadow['offsetX'], shadow['offsetY'], shadow['blur'], 0, shadow['opacity']),
  ]
    .filter(Boolean)
    .join('')
}
const lineOf = ({ stroke }: StyleValue) => ({
  fill: 'none',
  stroke: stroke?.colorRef?.literal ?? '#000',
  strokeDasharray: stroke?.dashArray?.join(' '),
})
const Tag = ({ children }: { children: string }) => <Box sx={{ fontSize: 10, color: '#666' }}>{children}</Box>
const tags: Partial<Record<SwatchKind, string>> = {
  media: 'img',
  effect: 'fx',
  action: 'act',
  animation: 'anim',
  'data-binding': 'data',
  component: 'comp',
}

function LiveInputTag({ name, value }: Swatch) {
  const { protocol } = (value ?? {}) as { protocol?: string }
  const Icon =
    protocol === 'webcam' ? VideocamOutlined : protocol === 'display' ? DesktopWindowsOutlined : InputOutlined
  return (
    <Box sx={{ maxWidth: 52, textAlign: 'center', color: '#444' }}>
      <Icon fontSize="small" />
      <Typography noWrap sx={{ fontSize: 9 }}>
        {name}
      </Typography>
    </Box>
  )
}

/** What a tile shows of a swatch that is no paint. */
export function SwatchTilePreview({ swatch }: { swatch: Swatch }) {
  const { kind, name } = swatch
  const value = (swatch.value ?? {}) as StyleValue & {
    family?: string
    fontFamily?: string
    fontWeight?: number
    color?: string
  }
  const [box, paint] = [{ width: 36, height: 24 }, value.fills?.[0]?.color]
  const letters = (family: string, fontWeight: number | string, color: string) => ({
    fontSize: 22,
    fontFamily: JSON.stringify(family) + ', sans-serif',
    fontWeight,
    color,
  })
  if (kind === 'font')
    return (
      <Box aria-label={`font ${value.family ?? name}`} sx={letters(value.family ?? name, 500, '#000')}>
        Aa
      </Box>
    )
  if (kind === 'text-style')
    return (
      <Box
        sx={letters(
          value.font?.family ?? value.fontFamily ?? 'sans-serif',
          value.font?.weight ?? value.fontWeight ?? 600,
          paint ?? value.color ?? '#000',
        )}
      >
        Aa
      </Box>
    )
  if (kind === 'shape-style')
    return <Box sx={{ ...box, bgcolor: paint ?? '#ccc', borderRadius: `${Math.min(12, value.cornerRadius ?? 0)}px` }} />
  if (kind === 'vector-style')
    return (
      <svg {...box} aria-hidden>
        <path d="M0 12H36" {...lineOf(value)} strokeWidth={Math.min(4, Math.max(1, value.stroke?.width ?? 1))} />
      </svg>
    )
  if (kind === 'image-style' || kind === 'video-style')
    return (
      <Box
        sx={{
          ...box,
          color: '#fff',
          textAlign: 'center',
          background: samples[kind],
          filter: filterOf(value.adjustments),
        }}
      >
        {kind === 'video-style' && '▶'}
      </Box>
    )
  return kind === 'live-input' ? <LiveInputTag {...swatch} /> : tags[kind] && <Tag>{tags[kind]}</Tag>
}

function StyleSample({ kind, value }: { kind: SwatchKind; value: StyleValue }) {
  const { font = {}, fills, stroke, cornerRadius = 0, opacity = 1 } = value
  const box = { width: 160, height: 90, borderRadius: `${cornerRadius}px`, opacity }
  if (kind === 'text-style') {
    const {
      family: fontFamily = 'sans-serif',
      size: fontSize = 22,
      weight: fontWeight = 400,
      align: textAlign = 'center',
    } = font
    // Letters for a slide are larger than this box.
    const shownPx = Math.min(Number(fontSize), 40)
    return (
      <Box
        sx={{
          width: '100%',
          fontFamily,
          fontSize: shownPx,
          fontWeight,
          textAlign,
          color: fills?.[0]?.color ?? '#000',
        }}
      >
        Sample Text
      </Box>
    )
  }
  if (kind === 'vector-style')
    return (
      <svg width={160} height={90} aria-hidden>
        <path d="M8 45Q44 0 80 45T152 45" {...lineOf(value)} strokeWidth={stroke?.width ?? 1} />
      </svg>
    )
  if (kind === 'image-style' || kind === 'video-style')
    return <Box sx={{ ...box, background: samples[kind], filter: filterOf(value.adjustments) }} />
  const background = fills?.[0]?.gradient ? gradientCss(fills[0].gradient) : (fills?.[0]?.color ?? '#888')
  return <Box sx={{ ...box, background, border: stroke && `${stroke.width ?? 1}px solid ${lineOf(value).stroke}` }} />
}
export const tilePaper = '#d9dbe0'
export const StylePreview = (props: { kind: SwatchKind; value: StyleValue }) => (
  <Box
    role="img"
    aria-label="style preview"
    sx={{
      minHeight: 140,
      maxHeight: 260,
      p: 1,
      display: 'grid',
      placeItems: 'center',
      overflow: 'hidden',
      bgcolor: tilePaper,
      border: '1px dashed #777',
      borderRadius: 1,
    }}
  >
    <Box sx={{ display: 'grid', placeItems: 'center', width: '100%', filter: shadeOf(props.value.effects) || 'none' }}>
      <StyleSample {...props} />
    </Box>
  </Box>
)
