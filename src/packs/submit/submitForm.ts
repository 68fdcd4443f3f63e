import { roleCheckInputFromSlides } from '../../hooks/packs/roleCheckInput.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PublishedPack } from '../../services/packs/contentSiteLists.ts'
import { validateThemeRoles } from '../../services/packs/roleCheck.ts'
import {
  resolveSubmissionPackName,
  type SubmissionMetadata,
} from '../../services/packs/submission/submissionRecords.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { readSharingTerms, withSharingConsent, type ProjectSharingTerms } from '../../model/sharingTerms.ts'

export interface SubmitForm {
  title: string
  description: string
  /** The catalogue told the published one. Else an update that leaves the field empty leaves that one alone. */
  isDescriptionRead?: boolean
  categoryIds: number[]
  tags: string[]
  sharing: ProjectSharingTerms
  isUpdate: boolean
  /** The published pack that an update replaces. */
  packSlug: string | undefined
  curationPrefetched: boolean
  notifyDownloaders: boolean
  includesProPresenter: boolean
  includesPhotoshop: boolean
  /** The picture that stands for each format, and the format that stands for the pack. */
  featured: Record<string, string>
  primaryFormatId: string | undefined
}
export interface FormProps {
  form: SubmitForm
  change: (part: Partial<SubmitForm>) => void
}

export function createSubmitForm(manifest: ProjectManifest): SubmitForm {
  const terms = readSharingTerms(manifest)
  const packSlug = manifest['submission'] ? manifest.slug : undefined
  const { primary, byFormat = {} } = (manifest['featuredImages'] ?? {}) as {
    primary?: string
    byFormat?: Record<string, string>
  }
  return {
    title: manifest.name === 'Untitled' ? '' : manifest.name,
    description: '',
    categoryIds: [],
    tags: [],
    // The consent in a downloaded pack is its author's.
    sharing: manifest.role === 'download' ? withSharingConsent(terms, false) : terms,
    isUpdate: packSlug !== undefined,
    packSlug,
    curationPrefetched: false,
    notifyDownloaders: false,
    includesProPresenter: true,
    includesPhotoshop: true,
    featured: byFormat,
    primaryFormatId: Object.keys(byFormat).find((id) => byFormat[id] === primary),
  }
}

export const filledFrom = ({ slug, title, description, categories, tags }: PublishedPack): Partial<SubmitForm> => ({
  packSlug: slug,
  title,
  description: description ?? '',
  isDescriptionRead: description !== undefined,
  categoryIds: categories.map(({ id }) => id),
  tags: tags.map(({ name }) => name),
  curationPrefetched: true,
})

/** The first thing that keeps the form from being sent. Warnings about roles are told, and stop nothing. */
export function findFormProblem(form: SubmitForm): string | null {
  if (!form.title.trim()) return 'Please enter a title'
  if (!form.categoryIds.length) return 'Please select at least one category'
  if (!form.sharing.consentAffirmedAt)
    return 'Please confirm you have permission to share everything in this submission.'
  if (form.isUpdate && !form.packSlug)
    return 'Select a pack to update, or turn off "Update published pack" to publish as new.'
  const { errors, warnings } = validateThemeRoles(roleCheckInputFromSlides(useEditorStore.getState()))
  if (errors.length) return `Fix ${counted(errors.length, 'role error')} before submitting (File ▸ Check Design…).`
  if (warnings.length) toastService.info(`${counted(warnings.length, 'role warning')} — see File ▸ Check Design…`)
  return null
}

export function submissionMetadataFromForm(form: SubmitForm): SubmissionMetadata {
  const { categoryIds, tags, sharing, isUpdate, curationPrefetched, notifyDownloaders } = form
  const [title, mode] = [form.title.trim(), isUpdate ? 'update' : 'create'] as const
  // A new pack under the name of the last one would be uploaded over that one's files.
  const packName = resolveSubmissionPackName({ title, mode, packName: isUpdate ? form.packSlug : undefined })
  const typed = form.description.trim()
  const description = typed || !isUpdate || form.isDescriptionRead ? typed : undefined
  const words = { title, description, categoryIds, tags }
  return { ...sharing, ...words, mode, packName, curationPrefetched, ...(isUpdate && { notifyDownloaders }) }
}
