import { storeLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { buildFileManifest } from '../../model/fileBuilders.ts'
import {
  activateCollabProjection,
  forgetAllCollabDocuments,
  refreshCollabProjection,
  registerCollabDocument,
} from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'

/**
 * The replicated document of the open slides. With live collaboration it feeds the store; without, it is only kept for
 * saving. Ends with `forgetAllCollabDocuments`.
 */
export function openDocument(options: { isLive: boolean }) {
  forgetAllCollabDocuments()
  const cdoc = registerCollabDocument(
    'f',
    buildFileManifest({
      id: 'f',
      name: 'f',
      slides: useEditorStore.getState().slides,
      languages: ['en'],
      formats: ['hd'],
      defaultSize: { width: 1920, height: 1080 },
      stripRuntime: false,
    }),
  )
  storeLiveCollabEnabled(options.isLive)
  activateCollabProjection('f')
  refreshCollabProjection()
  return cdoc
}
