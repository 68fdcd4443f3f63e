export { PsdImportHost } from './PsdImportHost.tsx'
