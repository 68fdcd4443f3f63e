import { useCallback, useEffect, useState } from 'react'
import { fileVersions } from '../../../services/projectFolder/fileVersions.ts'

export interface VersionRow {
  id: string
  timestamp: string
  path: string
  size: number | null
}
export interface Versions {
  status: 'loading' | 'ready' | 'error'
  error: string
  current: VersionRow | null
  rows: VersionRow[]
}
const loading: Versions = { status: 'loading', error: '', current: null, rows: [] }
const failure = 'Could not read version history for this file.'

async function load(filePath: string): Promise<Versions> {
  try {
    const [versions, size] = await Promise.all([fileVersions.list(filePath), fileVersions.sizeOf(filePath)])
    const sized = versions.map(async (version) => ({ ...version, size: await fileVersions.sizeOf(version.path) }))
    const current = { id: '__current__', timestamp: '', path: filePath, size }
    return { status: 'ready', error: '', current, rows: await Promise.all(sized) }
  } catch (error) {
    return { ...loading, status: 'error', error: (error instanceof Error && error.message) || failure }
  }
}

/** The trail of a file, with a few words on each state as soon as it was read. */
export function useVersions(filePath: string) {
  const [versions, setVersions] = useState(loading)
  const [summaries, setSummaries] = useState<Record<string, string>>({})
  const [round, setRound] = useState(0)
  useEffect(() => {
    let isWanted = true
    void load(filePath).then((found) => {
      if (!isWanted) return
      setSummaries({})
      setVersions(found)
      for (const { id, path } of found.current ? [found.current, ...found.rows] : [])
        void fileVersions
          .read(path)
          .catch(() => null)
          .then((content) => {
            if (isWanted) setSummaries((before) => ({ ...before, [id]: fileVersions.summarize(content) }))
          })
    })
    return () => {
      isWanted = false
    }
  }, [filePath, round])
  const reload = useCallback(() => setRound((count) => count + 1), [])
  return { ...versions, summaries, reload }
}
