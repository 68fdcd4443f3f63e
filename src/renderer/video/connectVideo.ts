import { rendererPorts } from '../ports.ts'
import { videoFades } from './videoFades.ts'
import { videoManager } from './VideoManager.ts'

rendererPorts.video = videoManager
rendererPorts.effects.attachVideoFade = (node, element, video, surface) =>
  videoFades.attach(node, element, video, surface !== 'program')
