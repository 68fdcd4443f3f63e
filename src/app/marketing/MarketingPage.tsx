import Download from '@mui/icons-material/Download'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Link from '@mui/material/Link'
import Typography from '@mui/material/Typography'
import type { MouseEvent } from 'react'
import { ProductMark } from '../frame/account/ProductMark.tsx'
import { addresses, beats, featureCards, type FeatureCard } from './content.ts'

const column = { width: '100%', maxWidth: 1120, mx: 'auto', px: { xs: 2.5, md: 4 } } as const
const pill = { borderRadius: 9999, px: 3, py: 1.1, fontSize: 15 } as const

const Hero = ({ onOpenEditor }: { onOpenEditor: () => void }) => (
  <Box component="header" sx={{ ...column, pt: { xs: 5, md: 8 }, pb: { xs: 5, md: 7 }, textAlign: 'center' }}>
    <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 1.25, mb: 4 }}>
      <ProductMark size={32} />
      <Typography variant="h4" component="span">
        Hesk Editor
      </Typography>
    </Box>
    <Typography
      variant="h1"
      sx={{ fontSize: { xs: 34, md: 54 }, lineHeight: 1.12, letterSpacing: '-0.02em', textWrap: 'balance' }}
    >
      Slides for every screen, from one place.
    </Typography>
    <Box sx={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 1.5, mt: 4, mb: 1.5 }}>
      <Button variant="contained" sx={pill} onClick={onOpenEditor}>
        Open the editor
      </Button>
      <Button variant="outlined" color="inherit" sx={pill} startIcon={<Download />} href={addresses.macDownload}>
        Download for Mac
      </Button>
    </Box>
    <Typography variant="body2" sx={{ color: 'text.secondary' }}>
      Apple Silicon by default — <Link href={addresses.intelDownload}>Intel Mac</Link>
    </Typography>
  </Box>
)

const Card = ({ icon: Icon, eyebrow, title, body, shotSrc, shotAlt, eager }: FeatureCard) => (
  <Box
    component="article"
    sx={{
      display: 'grid',
      gridTemplateColumns: { xs: '1fr', md: '5fr 7fr' },
      alignItems: 'center',
      gap: { xs: 2, md: 4 },
      p: { xs: 2, md: 3 },
      bgcolor: 'var(--bg-paper)',
      border: '1px solid var(--border-default)',
      borderRadius: 'var(--radius-xl)',
    }}
  >
    <Box>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, color: 'var(--accent-hover)' }}>
        <Icon sx={{ fontSize: 18 }} />
        <Typography variant="subtitle1" component="span">
          {eyebrow}
        </Typography>
      </Box>
      <Typography variant="h2" sx={{ mt: 1, mb: 1, fontSize: 24 }}>
        {title}
      </Typography>
      <Typography sx={{ color: 'text.secondary', fontSize: 15 }}>{body}</Typography>
    </Box>
    <Box
      component="img"
      src={shotSrc}
      alt={shotAlt}
      width={1600}
      height={900}
      loading={eager ? 'eager' : 'lazy'}
      sx={{ display: 'block', width: '100%', height: 'auto', borderRadius: 'var(--radius-lg)' }}
    />
  </Box>
)

const Beats = () => (
  <Box
    component="section"
    aria-label="From words to slides in minutes"
    sx={{ my: { xs: 6, md: 9 }, py: { xs: 5, md: 7 }, bgcolor: 'var(--bg-paper)' }}
  >
    <Box sx={column}>
      <Typography variant="h2" sx={{ fontSize: 30 }}>
        From words to slides in minutes
      </Typography>
      <Typography sx={{ mt: 1, mb: 4, fontSize: 16, color: 'text.secondary' }}>
        Type or paste the words, choose a look, and every screen shows them.
      </Typography>
      <Box sx={{ display: 'grid', gridTemplateColumns: { xs: '1fr', md: 'repeat(3, 1fr)' }, gap: 3 }}>
        {beats.map(({ num, body }) => (
          <Box key={num} sx={{ display: 'flex', gap: 2 }}>
            <Typography component="span" sx={{ fontSize: 44, lineHeight: 1, fontWeight: 700, color: 'primary.main' }}>
              {num}
            </Typography>
            <Typography sx={{ fontSize: 15 }}>{body}</Typography>
          </Box>
        ))}
      </Box>
    </Box>
  </Box>
)

const stay = (event: MouseEvent) => event.preventDefault()
const Footer = () => (
  <Box component="footer" sx={{ ...column, display: 'flex', flexWrap: 'wrap', gap: 3, pb: 5 }}>
    <Link color="text.secondary" href={addresses.audienceSite} target="_blank" rel="noopener">
      Orvane
    </Link>
    <Link color="text.secondary" href={addresses.makerSite} target="_blank" rel="noopener">
      Vantry
    </Link>
    {['Privacy', 'Support'].map((name) => (
      <Link
        key={name}
        color="text.disabled"
        underline="none"
        href="#"
        aria-disabled
        onClick={stay}
        sx={{ cursor: 'default' }}
      >
        {name}
      </Link>
    ))}
  </Box>
)

/** What a visitor of the web edition sees first. */
export default function MarketingPage({ onOpenEditor }: { onOpenEditor: () => void }) {
  return (
    <Box component="main" sx={{ minHeight: '100vh', bgcolor: 'var(--bg-default)' }}>
      <Hero onOpenEditor={onOpenEditor} />
      <Box component="section" aria-label="What Hesk Editor does" sx={{ ...column, display: 'grid', gap: 3 }}>
        {featureCards.map((card) => (
          <Card key={card.eyebrow} {...card} />
        ))}
      </Box>
      <Beats />
      <Footer />
    </Box>
  )
}
