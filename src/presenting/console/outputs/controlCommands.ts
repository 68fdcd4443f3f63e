import type { ControlCommand } from '../../../../bridge/areas/media.ts'
import { isRecord } from '../../../model/equality.ts'
import { ovcPreviewScene, ovcTake, ovcTakeScene } from '../air/buses.ts'
import type { SceneRef } from '../deck/scenes.ts'
import { ovcArmDestination, ovcDisarmDestination } from './destinations.ts'

const isSceneRef = (value: unknown): value is SceneRef =>
  isRecord(value) && typeof value['slideId'] === 'string' && typeof value['fileId'] === 'string'

/** What another program on this machine asks for through the control interface. */
export async function runControlCommand(command: ControlCommand): Promise<void> {
  if (command.kind === 'arm') return ovcArmDestination(command.destinationId)
  if (command.kind === 'disarm') return ovcDisarmDestination(command.destinationId)
  if (command.kind !== 'take' && command.kind !== 'preview') return
  const { kind, sceneRef } = command
  const busId = command.busId || null
  if (isSceneRef(sceneRef)) return (kind === 'take' ? ovcTakeScene : ovcPreviewScene)(busId, sceneRef)
  if (kind === 'take' && !sceneRef) return ovcTake(busId)
}
