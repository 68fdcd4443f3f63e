export { usePlaylistItemMediaAttach } from './usePlaylistItemMediaAttach.tsx'
