import type { AssetService } from '../assets/AssetService.ts'
import type { AssetManifest } from '../assets/assetRecords.ts'
import { assetHashOf } from '../assets/mediaSwatches.ts'
import { readRecord } from '../storage/readRecord.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { mergeChanges } from './mergeChanges.ts'
import { ProjectPaths } from './projectLayout.ts'
import { changeSwatches, readSwatches, type SwatchesFile, type SwatchMap } from './swatchesFile.ts'

const olderForm = (): SwatchesFile => ({ colors: [], textStyles: [], media: [], gradients: [], effects: [] })

/** The swatch half of the project service. */
export abstract class ProjectSwatches {
  /** The storage place, seen from the project folder. */
  protected readonly project: StorageBackend
  protected readonly assets: AssetService
  private cachedFile: SwatchesFile | null = null
  /** The map as the editor last got or gave it; what differs from it is the editor's change. */
  private known: SwatchMap = {}

  constructor(project: StorageBackend, assets: AssetService) {
    this.project = project
    this.assets = assets
  }

  /** Without the swatches of media that are gone. */
  async loadSwatchesForStore(): Promise<{ swatches: SwatchMap }> {
    try {
      // Opening the media list can create it, which must not wait inside the change below.
      const listed = await this.assets.loadManifest().catch(() => null)
      const file = await changeSwatches(this.project, (found) => this.withoutOrphans(found, listed))
      this.known = file.swatches ?? {}
    } catch (error) {
      console.warn('[assets] orphan prune skipped (manifest read failed)', error)
      // One that can't be read now still holds what it held.
      const file = await readSwatches(this.project).catch(() => ({ swatches: this.known }))
      this.known = file?.swatches ?? {}
    }
    return { swatches: structuredClone(this.known) }
  }
  private async withoutOrphans(file: SwatchesFile, listed: AssetManifest | null): Promise<SwatchesFile | null> {
    const manifest = await readRecord<AssetManifest>(this.project, ProjectPaths.ASSET_MANIFEST)
    // A list that has not arrived yet, or is empty only because it was just made, says nothing about media.
    if (manifest.state !== 'ok' || !listed) return null
    const assets = { ...listed.assets, ...manifest.value.assets }
    const all = Object.entries(file.swatches ?? {})
    const isOrphan = ([, swatch]: (typeof all)[number]) =>
      swatch.kind === 'media' && !Object.hasOwn(assets, assetHashOf(swatch) ?? '')
    const orphans = all.filter(isOrphan).map(([id]) => id)
    if (!orphans.length) return null
    console.log('[assets] pruned orphan media swatches (asset bytes missing)', orphans)
    return { ...file, swatches: Object.fromEntries(all.filter(([id]) => !orphans.includes(id))) }
  }

  /** Swatches that an import added meanwhile stay. */
  async saveSwatchesForStore(swatches: SwatchMap): Promise<void> {
    const mine = structuredClone(swatches)
    await changeSwatches(this.project, (file) => ({
      ...file,
      swatches: mergeChanges(this.known, mine, file.swatches ?? {}),
    }))
    this.known = mine
    this.cachedFile = null
  }

  async loadSwatches(): Promise<SwatchesFile> {
    if (this.cachedFile) return this.cachedFile
    const found = await readSwatches(this.project)
    if (found) return (this.cachedFile = found)
    const made = olderForm()
    await changeSwatches(this.project, (file) => ({ ...made, ...file })).catch((error: unknown) => {
      console.warn('[ProjectService] default swatches.json write skipped (non-fatal):', error)
    })
    return (this.cachedFile = made)
  }
  async saveSwatches(file: SwatchesFile): Promise<void> {
    this.cachedFile = await changeSwatches(this.project, () => file)
  }
  async updateSwatches(part: SwatchesFile): Promise<SwatchesFile> {
    this.cachedFile = await changeSwatches(this.project, (file) => ({ ...olderForm(), ...file, ...part }))
    return this.cachedFile
  }
  protected forgetSwatches(): void {
    this.cachedFile = null
  }
}
