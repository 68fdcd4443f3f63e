import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'anchor',
  title: 'Anchor',
  order: 82,
  isFor: ({ type }) => type !== 'adjustment' && type !== 'group',
  Section: lazy(() => import('./AnchorSection.tsx')),
} satisfies PropertySection
