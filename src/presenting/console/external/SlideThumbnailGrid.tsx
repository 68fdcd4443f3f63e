import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect, useRef } from 'react'
import { livePalette } from '../../../ui/theme/livePalette.ts'
import { caption, focusRing, oneLine, tileColumns } from '../screens/controls.tsx'
import type { RemoteDeck } from './useRemoteDeck.ts'

interface Props extends RemoteDeck {
  activeIndex: number
  activeColor?: string
  /** By the index of a section's first slide. */
  sectionHotKeys?: ReadonlyMap<number, string | null>
  onSlideClick: (index: number) => unknown
}

/** Neither program is asked for its colours: sections of one name share one. */
const colorOf = (name: string) =>
  `hsl(${Array.from(name).reduce((hue, letter) => (hue * 31 + letter.charCodeAt(0)) % 360, 0)} 55% 50%)`

export const RemotePicture = ({ url, alt }: { url: string | null | undefined; alt: string }) => (
  <Box sx={{ aspectRatio: '16 / 9', bgcolor: '#000000', '& img': { display: 'block', objectFit: 'contain' } }}>
    {url && <img src={url} alt={alt} width="100%" height="100%" draggable={false} />}
  </Box>
)

/** The slides of another program, to fire with a click. */
export function SlideThumbnailGrid(props: Props) {
  const { thumbnails, groups, activeIndex, activeColor = livePalette.warning, sectionHotKeys, onSlideClick } = props
  const grid = useRef<HTMLDivElement>(null)
  useEffect(() => {
    grid.current?.children[activeIndex]?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }, [activeIndex])
  return (
    <Box ref={grid} sx={{ display: 'grid', gridTemplateColumns: tileColumns, gap: 1.5, p: 1.5 }}>
      {thumbnails.map((url, index) => {
        const group = groups.findLast(({ startIndex }) => startIndex <= index)
        return (
          <ButtonBase
            key={index}
            data-testid="ovc-pp-item-tile"
            aria-label={`Slide ${index + 1}`}
            aria-pressed={index === activeIndex}
            onClick={() => void onSlideClick(index)}
            sx={{
              display: 'block',
              overflow: 'hidden',
              textAlign: 'left',
              bgcolor: livePalette.zoneBg,
              border: `2px solid ${index === activeIndex ? activeColor : 'transparent'}`,
              borderRadius: 'var(--radius-lg)',
              ...focusRing,
            }}
          >
            <RemotePicture url={url} alt="" />
            <Box sx={{ height: 4, bgcolor: group?.name ? colorOf(group.name) : undefined }} />
            <Box sx={{ ...caption, display: 'flex', alignItems: 'center', gap: 1, px: 1, height: 26 }}>
              <Box sx={{ fontSize: 16, fontWeight: 700 }}>{index + 1}</Box>
              <Box sx={{ ...oneLine, flex: 1, fontWeight: group?.startIndex === index ? 700 : 400 }}>{group?.name}</Box>
              <Box component="kbd" sx={{ fontFamily: 'inherit' }}>
                {sectionHotKeys?.get(index)}
              </Box>
            </Box>
          </ButtonBase>
        )
      })}
    </Box>
  )
}
