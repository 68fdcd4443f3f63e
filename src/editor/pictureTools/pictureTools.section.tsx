import { lazy } from 'react'
import { getLayerImageFill } from '../../layers/imagePlacement.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import type { PropertySection } from '../properties/section.ts'

export default {
  key: 'picture-tools',
  title: 'Picture tools',
  order: 35,
  isFor: (layer) => hasHost() && getLayerImageFill(layer) !== null,
  Section: lazy(() => import('./PictureToolsSection.tsx')),
} satisfies PropertySection
