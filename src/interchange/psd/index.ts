export { PsdImportHost } from './PsdImportHost.tsx'
export { requestPsdImport } from './psdRequest.ts'
