import BrushOutlined from '@mui/icons-material/BrushOutlined'
import DevicesOutlined from '@mui/icons-material/DevicesOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import type { ComponentType } from 'react'
import create from './shots/create.svg'
import exchange from './shots/exchange.svg'
import present from './shots/present.svg'
import screens from './shots/screens.svg'

export interface FeatureCard {
  icon: ComponentType<{ sx?: object }>
  eyebrow: string
  title: string
  body: string
  shotSrc: string
  shotAlt: string
  /** In sight from the start. */
  eager?: boolean
}
export const featureCards: readonly FeatureCard[] = [
  {
    icon: BrushOutlined,
    eyebrow: 'Create',
    title: 'Slides that look designed',
    body: 'Text, pictures, shapes and motion on one canvas, in every size that your screens need.',
    shotSrc: create,
    shotAlt: 'A slide on the canvas, with the other slides beside it',
    eager: true,
  },
  {
    icon: SlideshowOutlined,
    eyebrow: 'Present',
    title: 'Live with one press',
    body: 'See what the room sees, what comes next, and change either without a pause.',
    shotSrc: present,
    shotAlt: 'The live slide next to the slides that follow',
  },
  {
    icon: DevicesOutlined,
    eyebrow: 'Every screen',
    title: 'One place for the whole room',
    body: 'The wall, the stage, the stream and the phones each get their own picture of the same service.',
    shotSrc: screens,
    shotAlt: 'The same words on a large screen, a stage screen and a phone',
  },
  {
    icon: SwapHoriz,
    eyebrow: 'Exchange',
    title: 'Bring what you have',
    body: 'Open the slides, songs and media of other programs, and hand yours on to them.',
    shotSrc: exchange,
    shotAlt: 'Files going into a project and coming out of it',
  },
]

export const beats: readonly { num: string; body: string }[] = [
  { num: '1', body: 'Type or paste the words of a song, a reading or an announcement.' },
  { num: '2', body: 'Choose a look. Every slide follows, in every size.' },
  { num: '3', body: 'Press a slide, and it is on all screens.' },
]

const setting = (name: string, otherwise: string) =>
  ((import.meta.env ?? {}) as Record<string, string | undefined>)[name] ?? otherwise
export const addresses = {
  macDownload: setting('VITE_MAC_DOWNLOAD_ADDRESS', 'https://hesk.example/download/mac-arm64'),
  intelDownload: setting('VITE_MAC_INTEL_DOWNLOAD_ADDRESS', 'https://hesk.example/download/mac-x64'),
  audienceSite: setting('VITE_AUDIENCE_SITE_ADDRESS', 'https://orvane.example'),
  makerSite: setting('VITE_MAKER_SITE_ADDRESS', 'https://vantry.example'),
}
