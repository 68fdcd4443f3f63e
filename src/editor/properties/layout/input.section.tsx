import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'inputLayer',
  title: 'Input Field',
  order: 10,
  isOpenAtFirst: true,
  isFor: ({ type }) => type === 'input',
  Section: lazy(() => import('./InputFieldSection.tsx')),
} satisfies PropertySection
