import { lazy } from 'react'

/** All load when they are first shown: put them inside a `Suspense`. */
export const BrandKitWizard = lazy(async () => ({
  default: (await import('./wizard/BrandKitWizard.tsx')).BrandKitWizard,
}))
export const BrandSettingsSection = lazy(async () => ({
  default: (await import('./BrandSettingsSection.tsx')).BrandSettingsSection,
}))
export const ProjectSharingSection = lazy(async () => ({
  default: (await import('./ProjectSharingSection.tsx')).ProjectSharingSection,
}))
export { BrandKitHost } from './BrandKitHost.tsx'
