import type { Swatch } from '../../fills/swatchRef.ts'
import type { ProjectManifest, StoreSlide } from '../../model/records.ts'
import type { BrandKitTokens } from './brandKit.ts'

/** In the manifest of a project that lends its look to others. */
export interface BrandMeta {
  name: string
  owner: string
  version: string
  updatedAt: number
  description?: string
  /** The oldest first. */
  changelog: { version: string; date: number; notes: string }[]
  kit?: BrandKitTokens
  sharing?: BrandSharingTerms
}
/** How subscribers may use a brand. */
export interface BrandSharingTerms {
  usagePolicy: string
  attributionText: string
  rightsStatement: string
  contact: string
  /** When the owner said that they may share everything in the kit. */
  consentAffirmedAt?: string
}
export type BrandManifest = ProjectManifest & { isBrand?: boolean; brandMeta?: BrandMeta }

export interface BrandSubscription {
  brandId: string
  /** The brand project's folder on the host's disk. */
  brandPath: string
  addedAt: number
  /** The version that was last taken. */
  lastSeenVersion?: string
  acceptedTemplatesVersion?: string
}

export interface BrandTemplate {
  designRole: string
  slide: StoreSlide
}

/** What a project that subscribes to a brand has of it. */
export interface BrandSnapshot {
  brandId: string
  brandPath: string
  brandMeta?: BrandMeta
  /** Only those that the brand pinned. */
  swatches: Record<string, Swatch>
  isOffline: boolean
  lastSeenVersion?: string
  currentVersion?: string
  subscribedVersion?: string
  templates: BrandTemplate[]
  /** The brand offers templates that nobody accepted here yet. */
  templatesPending: boolean
}
