import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../app/workspaceRoot.ts'
import { isRecord } from '../../model/equality.ts'
import { ProjectPaths } from '../projectFolder/project/projectLayout.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { hostFs } from '../projectFolder/project/workspaceFolders.ts'
import { parseRecord, readRecord } from '../projectFolder/storage/readRecord.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'
import type { BrandSnapshot, BrandSubscription } from './brandRecords.ts'

interface SubscriptionFile {
  brands: BrandSubscription[]
}
const fileName = 'brands.json'

let remembered: BrandSubscription[] | null = null
export const forgetBrandSubscriptions = (): void => void (remembered = null)
onWorkspaceRootChanged(forgetBrandSubscriptions)

const isSubscription = (value: unknown): value is BrandSubscription =>
  isRecord(value) && typeof value.brandId === 'string' && typeof value.brandPath === 'string'

function parseFile(bytes: Uint8Array): SubscriptionFile {
  const file = parseRecord<SubscriptionFile>(bytes)
  if (!Array.isArray(file?.brands)) throw new Error('invalid brand subscription file shape')
  return { ...file, brands: file.brands.filter(isSubscription) }
}

/** Where older versions kept the list. */
async function readOwnList(project: StorageBackend | undefined): Promise<BrandSubscription[]> {
  const found = project && (await readRecord<SubscriptionFile>(project, ProjectPaths.BRANDS_JSON))
  return found?.state === 'ok' && Array.isArray(found.value.brands) ? found.value.brands.filter(isSubscription) : []
}

async function findSubscriptions(project: StorageBackend | undefined): Promise<BrandSubscription[]> {
  if (!hostFs()) return (remembered = await readOwnList(project))
  const bytes = await readSettingsFile(fileName)
  if (bytes) return (remembered = parseFile(bytes).brands)
  const own = await readOwnList(project)
  // An empty list would keep the next project from bringing its brands.
  if (!own.length) return own
  await writeSettingsFile(fileName, { brands: own })
  return (remembered = own)
}

/** The workspace's brands; those of `project` when the workspace has no list yet. */
export const loadBrandSubscriptions = (project?: StorageBackend): Promise<BrandSubscription[]> =>
  withKeyLock(fileName, async () => {
    if (remembered) return remembered
    try {
      return await findSubscriptions(project)
    } catch (error) {
      const path = await settingsPathOf(fileName)
      console.warn(
        `[brandSubscriptionStore] brands.json at ${path} is malformed — using empty list without overwriting.`,
      )
      // A file that is only out of reach now may be there the next time.
      if (!(error instanceof UnreadableFileError)) remembered = []
      return []
    }
  })

/**
 * Changes the list as it is then. Fails when the file there can't be understood: it may hold brands that the answer
 * would lack.
 */
export const saveBrandSubscriptions = (
  change: (brands: readonly BrandSubscription[]) => BrandSubscription[],
): Promise<void> =>
  withKeyLock(fileName, async () => {
    const bytes = await readSettingsFile(fileName)
    const file = bytes ? parseFile(bytes) : { brands: remembered ?? [] }
    const brands = change(file.brands)
    await writeSettingsFile(fileName, { ...file, brands })
    remembered = brands
  })

const changeOne = (brandId: string, fields: Partial<BrandSubscription>) =>
  saveBrandSubscriptions((brands) => brands.map((one) => (one.brandId === brandId ? { ...one, ...fields } : one)))

export const removeBrandSubscription = (brandId: string): Promise<void> =>
  saveBrandSubscriptions((brands) => brands.filter((one) => one.brandId !== brandId))
/** In place of one to the same brand, which may have moved. */
export const addBrandSubscription = (added: BrandSubscription): Promise<void> =>
  saveBrandSubscriptions((brands) => [...brands.filter((one) => one.brandId !== added.brandId), added])
export const acceptBrandTemplates = ({ brandId, currentVersion }: BrandSnapshot): Promise<void> =>
  changeOne(brandId, { acceptedTemplatesVersion: currentVersion })
export const takeBrandUpdate = ({ brandId, currentVersion }: BrandSnapshot): Promise<void> =>
  changeOne(brandId, { lastSeenVersion: currentVersion })

/** A brand that was subscribed to without a version counts as taken in the one that was found now. */
export function deriveBrandSubscriptions(
  subscriptions: readonly BrandSubscription[],
  snapshots: readonly BrandSnapshot[],
): { subscriptions: BrandSubscription[]; changed: boolean } {
  const versions = new Map(snapshots.map(({ brandId, currentVersion }) => [brandId, currentVersion]))
  const derived = subscriptions.map((subscription) => {
    const found = versions.get(subscription.brandId)
    return subscription.lastSeenVersion || !found ? subscription : { ...subscription, lastSeenVersion: found }
  })
  return { subscriptions: derived, changed: derived.some((each, index) => each !== subscriptions[index]) }
}
