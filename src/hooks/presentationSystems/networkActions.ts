import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { createFreeShowConnection } from './freeShowConnection.ts'
import { createLibraryActions } from './libraryActions.ts'
import { ProPresenterConnector } from './ProPresenterConnector.ts'

export function createNetworkActions(set: EditorSet, get: EditorGet) {
  const proPresenter = new ProPresenterConnector(set, get)
  return {
    attemptLaunchConnect: () => proPresenter.attemptLaunchConnect(),
    discoverAndConnect: (options?: { silent?: boolean }) => proPresenter.discoverAndConnect(options),
    connectToProPresenter: () => proPresenter.connectToProPresenter(),
    disconnectFromProPresenter: () => proPresenter.disconnectFromProPresenter(),
    ...createLibraryActions(set, get),
    ...createFreeShowConnection(set, get),
  }
}
