import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'text-chords',
  title: 'Chords and lyric flow',
  order: 17,
  isOpenAtFirst: true,
  isFor: ({ type, text }) =>
    type === 'text' && ['songLines', 'chordDisplay', 'lyricFlow', 'sectionId'].some((field) => text?.[field]),
  Section: lazy(() => import('./ChordsSection.tsx')),
} satisfies PropertySection
