export { PlaylistDialogs, PlaylistPanel } from './PlaylistScreens.tsx'
