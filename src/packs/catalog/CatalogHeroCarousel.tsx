import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { Cover, showPack } from './PackCard.tsx'

const advanceMs = 7000
const words = {
  position: 'absolute',
  inset: 0,
  display: 'grid',
  alignContent: 'end',
  justifyItems: 'start',
  gap: 1,
  p: 3,
  color: '#fff',
  background: 'linear-gradient(75deg, rgba(0,0,0,0.8), transparent 65%)',
}

const Slide = ({ pack, isShown, isFirst }: { pack: CatalogPack; isShown: boolean; isFirst: boolean }) => (
  <Box inert={!isShown} sx={{ position: 'absolute', inset: 0, opacity: isShown ? 1 : 0, transition: 'opacity 0.5s' }}>
    <Cover src={pack.thumbnailUrl} isEager={isFirst} />
    <Box sx={words}>
      <Typography variant="h1" component="h2" sx={{ fontSize: 28 }}>
        {pack.name}
      </Typography>
      {pack.description && (
        <Typography sx={{ maxWidth: 460, maxHeight: '4.5em', overflow: 'hidden' }}>{pack.description}</Typography>
      )}
      <Box sx={{ display: 'flex', gap: 1, mt: 0.5 }}>
        <Button variant="contained" onClick={() => showPack(pack.slug)}>
          Download
        </Button>
        <Button variant="outlined" color="inherit" onClick={() => showPack(pack.slug)}>
          Preview
        </Button>
      </Box>
    </Box>
  </Box>
)

const dot = (isShown: boolean) => ({
  p: 0.75,
  borderRadius: '50%',
  '&::before': { content: '""', width: 8, height: 8, borderRadius: '50%', bgcolor: '#fff', opacity: isShown ? 1 : 0.4 },
  '&:focus-visible': { outline: '2px solid #fff' },
})

export function CatalogHeroCarousel({ packs }: { packs: CatalogPack[] }) {
  const [turn, setTurn] = useState(0)
  const [isPointedAt, setPointedAt] = useState(false)
  const [hasFocus, setHasFocus] = useState(false)
  const shown = turn % packs.length
  const advances = packs.length > 1 && !isPointedAt && !hasFocus
  useEffect(() => {
    const timer = advances ? setTimeout(() => setTurn(turn + 1), advanceMs) : undefined
    return () => clearTimeout(timer)
  }, [advances, turn])
  return (
    <Box
      component="section"
      aria-label="Featured packs"
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onFocus={() => setHasFocus(true)}
      onBlur={() => setHasFocus(false)}
      sx={{
        position: 'relative',
        height: 'clamp(200px, 36vh, 380px)',
        overflow: 'hidden',
        borderRadius: 'var(--radius-xl)',
        bgcolor: 'var(--bg-elevated)',
      }}
    >
      {packs.map((pack, index) => (
        <Slide key={pack.slug} pack={pack} isShown={index === shown} isFirst={index === 0} />
      ))}
      <Box sx={{ position: 'absolute', right: 16, bottom: 12, display: packs.length > 1 ? 'flex' : 'none' }}>
        {packs.map(({ slug }, index) => (
          <ButtonBase
            key={slug}
            aria-label={`Go to slide ${index + 1}`}
            aria-current={index === shown}
            onClick={() => setTurn(index)}
            sx={dot(index === shown)}
          />
        ))}
      </Box>
    </Box>
  )
}
