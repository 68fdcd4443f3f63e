import { useSyncExternalStore } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { missingPacks } from './missingPacks.ts'
import { WarningNotice } from '../../ui/notices/WarningNotice.tsx'

export function MissingPackContentNotice() {
  const [pack] = useSyncExternalStore(missingPacks.subscribe, missingPacks.list)
  if (!pack) return null
  const { packSlug, items } = pack
  const run = async () => {
    try {
      await (await import('../../hooks/packs/packHydration.ts')).ensurePackItems(packSlug, items)
      missingPacks.dismiss(packSlug)
      toastService.success(`Downloaded missing content from "${packSlug}"`)
    } catch (error) {
      toastService.error(`Download failed: ${error instanceof Error ? error.message : String(error)}`)
    }
  }
  return (
    <WarningNotice
      text={`Missing pack content: ${items.length} item${items.length === 1 ? '' : 's'} from "${packSlug}"`}
      onClose={() => missingPacks.dismiss(packSlug)}
      action={{ label: 'Download', busyLabel: 'Downloading…', run }}
    />
  )
}
