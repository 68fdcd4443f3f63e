import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'
import { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { openingSlide } from './openingSlide.ts'

const marginPx = 32

/** The largest size of the slide's shape that leaves a margin around it. */
export function fitSlide(slide: { width: number; height: number }, space: { width: number; height: number }) {
  const scale = Math.min((space.width - 2 * marginPx) / slide.width, (space.height - 2 * marginPx) / slide.height)
  return { width: Math.max(1, Math.round(slide.width * scale)), height: Math.max(1, Math.round(slide.height * scale)) }
}

async function showSlide(engine: RenderEngine, place: HTMLElement) {
  const { width, height, layers, backgroundColor } = openingSlide
  await engine.init({ width, height, resolution: 1, backgroundColor, surface: 'stage' })
  const canvas = engine.getCanvas()
  if (!canvas) return
  place.replaceChildren(canvas)
  await engine.render(layers, { backgroundColor, sourceCanvasSize: { width, height } })
}

export function Stage() {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const engine = new RenderEngine()
    const element = place.current!
    void showSlide(engine, element)
    const fit = new ResizeObserver(() => {
      const { width, height } = fitSlide(openingSlide, {
        width: element.parentElement!.clientWidth,
        height: element.parentElement!.clientHeight,
      })
      element.style.width = `${width}px`
      element.style.height = `${height}px`
    })
    fit.observe(element.parentElement!)
    return () => {
      fit.disconnect()
      void engine.destroy()
    }
  }, [])
  return (
    <Box component="main" sx={{ height: '100%', display: 'grid', placeItems: 'center', overflow: 'hidden' }}>
      <Box
        ref={place}
        role="img"
        aria-label="Slide"
        sx={{ boxShadow: 'var(--shadow-modal)', '& canvas': { display: 'block', width: '100%', height: '100%' } }}
      />
    </Box>
  )
}
