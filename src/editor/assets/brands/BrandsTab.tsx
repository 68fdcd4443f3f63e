import Button from '@mui/material/Button'
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { Swatch } from '../../../fills/swatchRef.ts'
import { folderState } from '../../../hooks/projectFolder/folderState.ts'
import { hydrateBrands } from '../../../hooks/projectFolder/hydrateBrands.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { openProjectAtPath } from '../../../projects/files/openProject.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  pickBrandFolder,
  subscriptionOf,
  watchBrandFolders,
  watchThroughHost,
  type BrandFolderPick,
} from '../../../services/brands/brandFolders.ts'
import type { BrandMeta, BrandSnapshot, BrandSubscription } from '../../../services/brands/brandRecords.ts'
import {
  acceptBrandTemplates,
  addBrandSubscription,
  loadBrandSubscriptions,
  removeBrandSubscription,
  takeBrandUpdate,
} from '../../../services/brands/brandSubscriptions.ts'
import { getProjectListing } from '../../../services/projectFolder/library/projectListing.ts'
import { openBrandKit } from '../../../ui/requests/panelRequests.ts'
import { applySwatch } from '../swatchActions.ts'
import { SwatchContextMenu } from '../SwatchContextMenu.tsx'
import { AddBrandDialog } from './AddBrandDialog.tsx'
import { BrandList } from './BrandList.tsx'

const { getState: get } = useEditorStore
const watchDelayMs = 1000

async function reloadBrands(): Promise<void> {
  const project = folderState.getState().projectService
  if (project) await hydrateBrands(project, await loadBrandSubscriptions(project.getScopedBackend()))
}
const afterChange = (change: Promise<unknown> = Promise.resolve()): void =>
  void change
    .then(reloadBrands)
    .catch((error: unknown) => toastService.error(`The brands could not be updated: ${(error as Error).message}`))
export const subscribeToBrand = (subscription: BrandSubscription): void =>
  afterChange(addBrandSubscription(subscription))

async function editBrand(brandPath: string): Promise<void> {
  if (get().currentProjectPath === brandPath || (await openProjectAtPath(brandPath))) openBrandKit()
}
async function removeBrand(brandId: string): Promise<void> {
  await removeBrandSubscription(brandId)
  if (get().activeBrandId === brandId) await get().setActiveBrand(null)
}

function useLocalBrands(snapshots: readonly BrandSnapshot[]): BrandFolderPick[] {
  const listing = getProjectListing()
  const { projects } = useSyncExternalStore(listing.subscribe, listing.getState)
  return projects.flatMap(({ id, path, isBrand, brandMeta }) =>
    id && isBrand && !snapshots.some(({ brandId }) => brandId === id)
      ? { brandId: id, brandPath: path, brandMeta: brandMeta as BrandMeta }
      : [],
  )
}

/** Reads the brands when it is shown, and again when their owner saves. */
function useFreshBrands(snapshots: readonly BrandSnapshot[]): void {
  const own = useEditorStore((state) => state.currentProjectPath)
  // The open project is written all the time.
  const folders = JSON.stringify(
    snapshots.filter(({ isOffline, brandPath }) => !isOffline && brandPath !== own).map(({ brandPath }) => brandPath),
  )
  useEffect(() => afterChange(), [own])
  useEffect(
    () =>
      watchBrandFolders({
        brandFolders: JSON.parse(folders) as string[],
        debounceMs: watchDelayMs,
        onChange: () => afterChange(),
        watch: hasHost() ? watchThroughHost : undefined,
      }),
    [folders],
  )
}

export function BrandsTab({ search }: { search: string }) {
  const snapshots = useEditorStore((state) => state.brandSnapshots)
  const activeBrandId = useEditorStore((state) => state.activeBrandId)
  const [isAdding, setAdding] = useState(false)
  const [menu, setMenu] = useState<{
    swatch: Swatch
    brandId: string
    anchorPosition: { left: number; top: number }
  } | null>(null)
  const snapshotOf = (id: string) => snapshots.find(({ brandId }) => brandId === id)!
  useFreshBrands(snapshots)
  return (
    <>
      <BrandList
        {...{ snapshots, activeBrandId }}
        localBrands={useLocalBrands(snapshots)}
        query={search}
        onAddBrand={() => setAdding(true)}
        onQuickAddLocalBrand={(brand) => subscribeToBrand(subscriptionOf(brand))}
        onRemoveBrand={(id) => afterChange(removeBrand(id))}
        onRefreshAll={() => afterChange(getProjectListing().refresh())}
        onRefreshBrand={(id) => afterChange(takeBrandUpdate(snapshotOf(id)))}
        onAcceptTemplates={(id) => afterChange(acceptBrandTemplates(snapshotOf(id)))}
        onSetActiveBrand={(id) => void get().setActiveBrand(id === activeBrandId ? null : id)}
        onEditBrand={(id) => void editBrand(snapshotOf(id).brandPath)}
        onEditLocalBrand={({ brandPath }) => void editBrand(brandPath)}
        onApply={(swatch, brandId) => void applySwatch(swatch, brandId)}
        onContextMenu={({ clientX: left, clientY: top }, swatch, brandId) =>
          setMenu({ swatch, brandId, anchorPosition: { left, top } })
        }
      />
      <Button size="small" sx={{ justifySelf: 'start' }} onClick={openBrandKit}>
        Brand kit of this project…
      </Button>
      {isAdding && (
        <AddBrandDialog
          open
          pickFolder={pickBrandFolder}
          onCancel={() => setAdding(false)}
          onAdd={(subscription) => (setAdding(false), subscribeToBrand(subscription))}
        />
      )}
      {menu && (
        <SwatchContextMenu
          open
          {...menu}
          onClose={() => setMenu(null)}
          onApply={() => void applySwatch(menu.swatch, menu.brandId)}
        />
      )}
    </>
  )
}
