export { Stage } from './stage/Stage.tsx'
