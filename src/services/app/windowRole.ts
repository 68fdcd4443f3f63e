export interface WindowRole {
  /** "screen": an output that a display shows. "osr": any other page that only draws. */
  role: 'main' | 'screen' | 'osr' | 'guest-hub'
  destinationId: string | null
  /** The outputs that it paints for the host. */
  renderKeys: string[]
}

function readList(text: string | null): string[] {
  try {
    const list: unknown = JSON.parse(text ?? '')
    return Array.isArray(list) ? list.filter((key) => typeof key === 'string') : []
  } catch {
    return []
  }
}

export function windowRoleFromAddress(hash: string): WindowRole {
  const query = new URLSearchParams(hash.split('?')[1])
  const as = (role: WindowRole['role'], renderKeys: string[] = []) => ({ role, destinationId: null, renderKeys })
  if (hash.startsWith('#orvane-mosaic')) return as('osr', readList(query.get('slots')))
  if (hash.startsWith('#orvane-popout'))
    return query.get('renderer') === 'webgl'
      ? as('osr', query.getAll('outputKey'))
      : { ...as('screen'), destinationId: query.get('destinationId') }
  if (hash.startsWith('#guest-hub')) return as('guest-hub')
  return as(/^#(render-worker|recording-replay)/.test(hash) ? 'osr' : 'main')
}
export const currentWindowRole = (): WindowRole => windowRoleFromAddress(globalThis.location?.hash ?? '')
