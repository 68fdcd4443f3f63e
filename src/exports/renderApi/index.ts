export { RenderWorkerPage } from './RenderWorkerPage.tsx'
