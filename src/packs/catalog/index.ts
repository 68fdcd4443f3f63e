export { Cover, PackBadge } from './PackCard.tsx'
