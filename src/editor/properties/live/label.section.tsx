import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'label',
  title: 'Label',
  order: 14,
  isOpenAtFirst: true,
  isFor: ({ type, text }) => type !== 'text' && text !== undefined,
  Section: lazy(() => import('./LabelSection.tsx')),
} satisfies PropertySection
