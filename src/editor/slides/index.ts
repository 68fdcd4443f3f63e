export { SlidesPanel } from './SlidesPanel.tsx'
