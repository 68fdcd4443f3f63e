import { useEffect, useRef, useState } from 'react'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { saveProjectSwatches } from '../../hooks/saving/projectSwatches.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { toastService } from '../../services/app/toastService.ts'
import { fontRoles } from '../../services/brands/brandKit.ts'
import {
  brandKitToDraft,
  saveBrandKit,
  type BrandKitDraft,
  type DraftMedia,
} from '../../services/brands/brandKitDraft.ts'
import type { BrandMeta } from '../../services/brands/brandRecords.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import { updateOpenManifest } from '../openManifest.ts'
import type { StepProps } from './step.ts'

const { getState: get } = useEditorStore
const openService = () => folderState.getState().projectService

function useThumbs({ logos, vectors, photos }: BrandKitDraft): Record<string, string> {
  const [thumbs, setThumbs] = useState<Record<string, string>>({})
  const hashes = [...Object.values(logos), ...vectors, ...photos].map(({ assetHash }) => assetHash).join()
  useEffect(() => {
    const assets = openService()?.assetService
    for (const hash of hashes ? hashes.split(',') : [])
      assets?.getAssetUrl(hash).then(
        (url) => url && setThumbs((known) => ({ ...known, [hash]: url })),
        () => {},
      )
  }, [hashes])
  return thumbs
}

/** The open project's kit, while the wizard is open. */
export function useKitDraft(brandMeta: BrandMeta | undefined): StepProps {
  const [draft, setDraft] = useState(() => brandKitToDraft(brandMeta, get().swatches))
  const latest = useRef(draft)
  // A role that differs from the heading was somebody's choice.
  const [explicitFontRoles, setExplicit] = useState(
    () =>
      new Set(
        fontRoles
          .map(({ key }) => key)
          .filter((key) => draft.fonts[key] && draft.fonts[key].family !== draft.fonts.heading?.family),
      ),
  )
  const onChange: StepProps['onChange'] = (next) =>
    setDraft((latest.current = typeof next === 'function' ? next(latest.current) : next))
  async function importMedia(file: File): Promise<DraftMedia | undefined> {
    try {
      if (!file.type.startsWith('image/') && !/\.svg$/i.test(file.name)) throw new Error('it is no picture.')
      const { swatchId, hash: assetHash } = await openService()!.assetService.importAsset(file)
      onChange((now) => ({ ...now, sessionImports: [...(now.sessionImports ?? []), swatchId] }))
      return { swatchId, assetHash, name: file.name.replace(/\.\w+$/, '') }
    } catch (error) {
      toastService.error(`"${file.name}" could not be added: ${(error as Error).message}`)
      return undefined
    }
  }
  return {
    draft,
    onChange,
    importMedia,
    thumbs: useThumbs(draft),
    explicitFontRoles,
    onMarkExplicit: (role) => setExplicit((known) => new Set(known).add(role)),
  }
}

export async function saveKitOfOpenProject(draft: BrandKitDraft): Promise<void> {
  const service = openService()
  if (!service) throw new Error('Project not found')
  const before = get().swatches
  await saveBrandKit(draft, {
    getSwatches: () => get().swatches,
    addSwatch: (swatch) => get().addSwatch(swatch),
    updateSwatch: (id, patch) => get().updateSwatch(id, patch),
    loadProject: () => service.loadProject(),
    persistSwatches: saveProjectSwatches,
    updateProject: updateOpenManifest,
  })
  // The brand's own slides follow its kit.
  get().takeSwatchValues(
    Object.values(get().swatches).filter(({ id, value }) => before[id] && !jsonValuesEqual(before[id].value, value)),
  )
  void getProjectListing().refresh()
}
