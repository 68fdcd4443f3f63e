interface Activators<Ref> {
  triggerPPPresentation(ref: Extract<Ref, { source: 'pp' }>): unknown
  renderHeskPresentation(ref: Exclude<Ref, { source: 'pp' }>): unknown
}

/** Hands a row of a control playlist to the program that shows it. */
export async function activatePlaylistItem<Ref extends { source: string }>(
  { kind, ref }: { kind: string; ref?: Ref },
  playlistType: string,
  activators: Activators<Ref>,
): Promise<void> {
  if (kind !== 'item' || !ref) return
  if (ref.source === 'pp') await activators.triggerPPPresentation(ref as Extract<Ref, { source: 'pp' }>)
  else if (playlistType === 'propresenter')
    console.warn('[renderDispatcher] Hesk-source items in PP playlists are deferred (need auto-exporter)', ref)
  else await activators.renderHeskPresentation(ref as Exclude<Ref, { source: 'pp' }>)
}
