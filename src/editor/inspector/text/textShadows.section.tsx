import { lazy } from 'react'
import type { PropertySection } from '../../properties/section.ts'

export default {
  key: 'text-shadows',
  title: 'Shadows',
  order: 45,
  isFor: ({ type, text }) => type === 'text' && !!text,
  Summary: ({ layer }) => (layer.effects?.['shadows'] as unknown[] | undefined)?.length || null,
  Section: lazy(() => import('./TextShadowsSection.tsx')),
} satisfies PropertySection
