const platforms: [name: string, ...domains: string[]][] = [
  ['YouTube', 'youtube.com'],
  ['Facebook', 'facebook.com'],
  ['Twitch', 'twitch.tv', 'live-video.net'],
  ['Vimeo', 'vimeo.com'],
  ['Restream', 'restream.io'],
]

/** Who is behind an ingest URL; null for a server that nobody knows. */
export function streamPlatformName(url: string): string | null {
  const host = /^\s*\w+:\/\/([^/:?#\s]+)/.exec(url)?.[1]!.toLowerCase() ?? ''
  return platforms.find(([, ...domains]) => domains.some((domain) => `.${host}`.endsWith(`.${domain}`)))?.[0] ?? null
}
