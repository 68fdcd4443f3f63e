import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { WarningNotice } from '../../ui/notices/WarningNotice.tsx'

interface Drift {
  slug: string
  summary: string
  /** The folder of the shipped pack, when it is on this computer. */
  installedAt: string | null
}

async function findDrift(service: ProjectService): Promise<Drift | null> {
  if (!(await service.getSettings())?.shipped) return null
  const { describeDrift, getShippedPackStatus } =
    await import('../../services/projectFolder/project/shippedPackStatus.ts')
  const status = await getShippedPackStatus(service)
  const slug = status.shipped?.slug
  if (!slug || status.status === 'match') return null
  const { entryOf, isPackInstalled, readInstalledPacks } = await import('../../services/packs/packRegistry.ts')
  const { packFolderPath } = await import('../../services/packs/packFolder.ts')
  const isInstalled = isPackInstalled(entryOf(await readInstalledPacks(), slug))
  return { slug, summary: describeDrift(status), installedAt: isInstalled ? await packFolderPath(slug) : null }
}

function useDrift(): Drift | null {
  const service = useStore(folderState, (state) => state.projectService)
  const [found, setFound] = useState<{ service: ProjectService; drift: Drift | null } | null>(null)
  useEffect(() => {
    if (!service) return
    let latest = 0
    const look = () => {
      const turn = ++latest
      findDrift(service)
        .then((drift) => turn === latest && setFound({ service, drift }))
        .catch((error: unknown) => console.warn('[packs] the draft could not be compared with its pack:', error))
    }
    look()
    const stop = service.onManifestWritten(look)
    return () => {
      latest++
      stop()
    }
  }, [service])
  return found?.service === service ? (found?.drift ?? null) : null
}

/** Warns that the open project, the working copy of a pack, is not what was published. */
export function ShippedPackNotice() {
  const drift = useDrift()
  const [closedFor, setClosedFor] = useState<string | null>(null)
  if (!drift || closedFor === drift.slug) return null
  const { slug, installedAt } = drift
  const run = async () => {
    if (installedAt) {
      if (await (await import('../../projects/files/openProject.ts')).openProjectAtPath(installedAt)) setClosedFor(slug)
      return
    }
    void (await import('../../hooks/packs/packHydration.ts')).installPackFromDeepLink(slug)
    toastService.info('Once the download finishes, open it from the Library to compare.')
  }
  return (
    <WarningNotice
      text={`This draft differs from what shipped. ${drift.summary}`}
      onClose={() => setClosedFor(slug)}
      action={{ label: installedAt ? 'Open shipped version' : 'Download shipped pack', busyLabel: 'Working…', run }}
    />
  )
}
