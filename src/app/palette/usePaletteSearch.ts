import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { paletteProviders } from './providers.ts'
import { rankResults } from './rankResults.ts'
import type { PaletteContext, PaletteGroup, PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'

const pauseMs = 250
type Found = Record<string, { results: PaletteResult[]; isLoading: boolean }>

const isAsked = ({ minQueryLength = 0 }: PaletteProvider, query: string) => query.length >= minQueryLength

const listUnready = () => paletteProviders.filter(({ isReady, ensureReady }) => ensureReady && !isReady?.())

/** Makes ready what isn't; answers the providers that are still at it. */
function useReadiness(): ReadonlySet<string> {
  const [unready] = useState(listUnready)
  const [pending, setPending] = useState<ReadonlySet<string>>(() => new Set(unready.map(({ id }) => id)))
  useEffect(() => {
    let isGone = false
    for (const { id, ensureReady } of unready) {
      const settle = () => !isGone && setPending((known) => new Set([...known].filter((one) => one !== id)))
      ensureReady!().then(settle, settle)
    }
    return () => {
      isGone = true
    }
  }, [unready])
  return pending
}

/** Providers that reach the disk are asked when the person pauses; only the newest question counts. */
function useSlowResults(query: string, context: PaletteContext, providers: readonly PaletteProvider[]): Found {
  const [found, setFound] = useState<Found>({})
  const ask = useEffectEvent((signal: AbortSignal) => {
    const slow = providers.filter((provider) => provider.search && isAsked(provider, query))
    setFound((known) =>
      Object.fromEntries(slow.map(({ id }) => [id, { results: known[id]?.results ?? [], isLoading: true }])),
    )
    for (const { id, search } of slow) {
      const show = (results: PaletteResult[]) => {
        if (!signal.aborted) setFound((known) => ({ ...known, [id]: { results, isLoading: false } }))
      }
      search!(query, context, signal).then(show, () => show([]))
    }
  })
  useEffect(() => {
    const searching = new AbortController()
    const timer = setTimeout(() => ask(searching.signal), pauseMs)
    return () => {
      clearTimeout(timer)
      searching.abort()
    }
  }, [query, providers])
  return found
}

/** Groups whose keyword was typed come first. */
export function inGroupOrder<Item extends { provider: PaletteProvider }>(
  groups: readonly Item[],
  query: string,
): Item[] {
  const word = query.trim().toLowerCase()
  const isMeant = ({ provider }: Item) => word !== '' && provider.keywords.some((keyword) => keyword.includes(word))
  return groups.toSorted((a, b) => Number(isMeant(b)) - Number(isMeant(a)))
}

export function usePaletteSearch(query: string, context: PaletteContext, providerId: string | null): PaletteGroup[] {
  const providers = useMemo(
    () => paletteProviders.filter(({ id }) => providerId === null || id === providerId),
    [providerId],
  )
  const pending = useReadiness()
  const revision = useLibraryRevision()
  const slow = useSlowResults(query, context, providers)
  const now = useMemo(() => {
    const search = (provider: PaletteProvider) => {
      const results = isAsked(provider, query) ? provider.searchNow!(query, context) : []
      return query.trim() ? rankResults(results, query.trim()) : results
    }
    return new Map(providers.filter(({ searchNow }) => searchNow).map((provider) => [provider.id, search(provider)]))
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the library's results come from the index of that revision
  }, [query, context, providers, pending, revision])
  const groups = providers.map((provider): PaletteGroup => {
    const results = now.get(provider.id)
    if (results) return { provider, results, isLoading: pending.has(provider.id) }
    return { provider, ...(slow[provider.id] ?? { results: [], isLoading: false }) }
  })
  return inGroupOrder(groups, query)
}
