export { pickLooseHeskDestination, type LooseImportResult } from './looseFiles/looseHeskImport.ts'
export { importLooseHeskBytes, isZipBytes, readLooseHesk } from './looseFiles/openLooseHesks.ts'
