import { snapshotFileNow, versionedWrite } from '../../src/services/projectFolder/versionedFileWriter.ts'
import { hostVfs } from './hostVfs.ts'

/** For a test that kills this process: writes a thousand numbered contents and reports each that is done. */
const paths = process.argv.slice(2)

async function writeAll(path: string): Promise<void> {
  for (let edit = 1; edit <= 1000; edit++) {
    const content = JSON.stringify({ edit, fill: 'x'.repeat(Math.random() * 400_000), end: edit })
    await versionedWrite(hostVfs, path, content)
    process.send?.({ path, edit })
    if (edit % 5 === 0) await snapshotFileNow(hostVfs, path)
  }
}
await Promise.all(paths.map(writeAll))
