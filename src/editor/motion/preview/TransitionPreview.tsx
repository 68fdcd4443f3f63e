import Box from '@mui/material/Box'
import { useEffect, useRef, type CSSProperties, type Ref } from 'react'
import { easingOf } from '../../../motion/easings.ts'
import { findTransitionPreset, type TransitionPreset } from '../../../motion/transitionPresets.ts'

const pauseMs = 900
const samples = [
  { letters: 'Aa', background: 'linear-gradient(#d97706, #7c2d12)', justifyItems: 'start' },
  { letters: 'Bb', background: 'linear-gradient(#0ea5e9, #1e1b4b)', justifyItems: 'center' },
] as const
const stageLook = {
  position: 'relative',
  width: '100%',
  aspectRatio: '16 / 9',
  overflow: 'hidden',
  borderRadius: '4px',
  bgcolor: '#000',
  containerType: 'inline-size',
}
const slideLook = {
  position: 'absolute',
  inset: 0,
  display: 'grid',
  alignContent: 'center',
  gap: '3cqw',
  px: '12cqw',
  color: '#fff',
  fontWeight: 700,
  fontSize: '19cqw',
  lineHeight: 1,
}
const bar = (width: string, opacity: number) => ({
  width,
  height: '4cqw',
  borderRadius: '2cqw',
  bgcolor: '#fff',
  opacity,
})

function SampleSlide({ at, style, ref }: { at: 0 | 1; style?: CSSProperties; ref?: Ref<HTMLElement> }) {
  const { letters, ...look } = samples[at]
  return (
    <Box ref={ref} aria-hidden sx={{ ...slideLook, ...look }} style={style}>
      {letters}
      <Box sx={bar('72%', 0.85)} />
      <Box sx={bar('50%', 0.55)} />
    </Box>
  )
}

/** How the slide that leaves and the one that arrives look, some way into a change. */
function posesAt(preset: TransitionPreset, progress: number): [CSSProperties, CSSProperties] {
  const { push, recede, continueMotion, isThroughBlack } = preset
  if (isThroughBlack) {
    const filter = `brightness(${Math.abs(2 * progress - 1)})`
    return [{ opacity: progress < 0.5 ? 1 : 0, filter, zIndex: 1 }, { filter }]
  }
  if (!push)
    return [{ opacity: 1 - progress, transform: `scale(${continueMotion ? 1 + 0.12 * progress : 1})`, zIndex: 1 }, {}]
  const shifted = (share: number) => `translate(${push.dx * share * 100}%, ${push.dy * share * 100}%)`
  const { scale = 1, dim = 0, travel = 1 } = recede ?? {}
  return [
    {
      transform: `${shifted(progress * travel)} scale(${1 + (scale - 1) * progress})`,
      filter: `brightness(${1 - dim * progress})`,
    },
    { transform: shifted(progress - 1), zIndex: 1 },
  ]
}
const atRest = { opacity: 1, transform: 'none', filter: 'none', zIndex: 0 }

/** Two slides that change places for ever. */
export function TransitionPreview({
  preset: name,
  durationMs,
  easing,
}: {
  preset: string
  durationMs: number
  easing?: unknown
}) {
  const [first, second] = [useRef<HTMLElement>(null), useRef<HTMLElement>(null)]
  useEffect(() => {
    const preset = findTransitionPreset(name)
    const ease = easingOf(easing ?? preset.inEasing)
    const [beganAtMs, roundMs] = [performance.now(), pauseMs + durationMs]
    let frame = 0
    const paint = () => {
      const elapsedMs = performance.now() - beganAtMs
      const slides = Math.floor(elapsedMs / roundMs) % 2 ? [second, first] : [first, second]
      const poses = posesAt(preset, ease(((elapsedMs % roundMs) - pauseMs) / Math.max(1, durationMs)))
      slides.forEach(({ current }, at) => Object.assign(current!.style, atRest, poses[at]))
      frame = requestAnimationFrame(paint)
    }
    paint()
    return () => cancelAnimationFrame(frame)
  }, [name, durationMs, easing, first, second])
  return (
    <Box role="img" aria-label="Transition preview" sx={stageLook}>
      <SampleSlide ref={first} at={0} />
      <SampleSlide ref={second} at={1} />
    </Box>
  )
}

/** A still from the middle of a change. */
export function TransitionThumbnail({ preset: name }: { preset: string }) {
  const preset = findTransitionPreset(name)
  const [leaving, arriving] = preset.durationMs
    ? posesAt(preset, preset.isThroughBlack ? 0.7 : 0.55)
    : [{}, { clipPath: 'inset(0 0 0 50%)' }]
  return (
    <Box sx={stageLook}>
      <SampleSlide at={0} style={leaving} />
      <SampleSlide at={1} style={arriving} />
    </Box>
  )
}
