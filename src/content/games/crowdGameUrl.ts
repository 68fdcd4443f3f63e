export const isCrowdGameId = (id: unknown): id is string =>
  typeof id === 'string' && /^[a-z0-9][a-z0-9-]{0,63}$/.test(id)
export const isAllowedGameUrl = (url: unknown): url is string =>
  typeof url === 'string' && URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)
const withoutSlash = (address: string) => address.replace(/\/+$/, '')

/** Null for a path that leads out of the game's own folder. */
export function screenUrlForPath(base: string, gameId: string, path: unknown): string | null {
  if (!isCrowdGameId(gameId) || typeof path !== 'string') return null
  if (!path.startsWith(`/games/${gameId}/`) || /(\.|%2e){2}|\\/i.test(path)) return null
  return `${withoutSlash(base)}${path}${path.endsWith('/') ? 'game.html' : ''}?view=screen`
}

interface GamesHost {
  baseUrl: string
  /** Somebody's own host, which may serve one game at its root. */
  isLocal?: boolean
  readJson: (url: string) => Promise<unknown>
}
export async function resolveCrowdGameUrl(gameId: unknown, { baseUrl, isLocal, readJson }: GamesHost) {
  if (!isCrowdGameId(gameId)) return null
  const base = withoutSlash(baseUrl)
  const current = await readJson(`${base}/games/${gameId}/current.json`).catch(() => null)
  const { path, version } = (current ?? {}) as { path?: unknown; version?: unknown }
  const url = screenUrlForPath(base, gameId, path)
  if (url) return { url, ...(typeof version === 'string' && { version }) }
  return isLocal ? { url: `${base}/game.html?view=screen` } : null
}
