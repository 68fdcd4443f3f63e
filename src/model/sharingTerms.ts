import { isRecord } from './equality.ts'
import type { ProjectManifest } from './records.ts'

/** How others may use a project; `sharing` of its manifest. */
export interface ProjectSharingTerms {
  usagePolicy?: string
  /** The key of a standard licence, or the words of one's own. */
  license: string
  attributionText?: string
  rightsStatement?: string
  contact?: string
  sourceUrl?: string
  showAttributionOnOutput: boolean
  /** When the owner said that they may share everything in it. */
  consentAffirmedAt?: string
}

export const ALL_RIGHTS_RESERVED = 'all-rights-reserved'
export const standardLicenses: Record<string, string> = {
  [ALL_RIGHTS_RESERVED]: 'All rights reserved',
  'cc0-1.0': 'Public domain (CC0)',
  'cc-by-4.0': 'Attribution (CC BY)',
  'cc-by-nc-4.0': 'Attribution, non-commercial (CC BY-NC)',
}
export const projectPolicies = [
  { id: 'free', label: 'Free to use', license: 'cc0-1.0' },
  { id: 'attribution', label: 'Use with credit', license: 'cc-by-4.0' },
  { id: 'non-commercial', label: 'Churches only, with credit', license: 'cc-by-nc-4.0' },
]

export const readSharingTerms = (manifest: ProjectManifest | null): ProjectSharingTerms => ({
  license: ALL_RIGHTS_RESERVED,
  showAttributionOnOutput: false,
  ...(isRecord(manifest?.['sharing']) && manifest['sharing']),
})

export function withSharingConsent(terms: ProjectSharingTerms, isGiven: boolean): ProjectSharingTerms {
  const { consentAffirmedAt: _former, ...others } = terms
  return isGiven ? { ...others, consentAffirmedAt: new Date().toISOString() } : others
}

/** A licence that somebody chose stays. */
export function withUsagePolicy(terms: ProjectSharingTerms, usagePolicy: string): ProjectSharingTerms {
  const ofPolicy = projectPolicies.find(({ id }) => id === usagePolicy)?.license
  const isUnchosen = !terms.license || terms.license === ALL_RIGHTS_RESERVED
  return { ...terms, usagePolicy, ...(ofPolicy && isUnchosen && { license: ofPolicy }) }
}
