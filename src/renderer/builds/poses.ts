import type { Container } from 'pixi.js'
import type { NodePose, UnitPose } from '../engine/types.ts'

export const atRest: UnitPose = Object.freeze({ alpha: 1, dx: 0, dy: 0, scale: 1, rotation: 0 })

export const readPose = (node: Container): NodePose => ({
  x: node.x,
  y: node.y,
  scaleX: node.scale.x,
  scaleY: node.scale.y,
  rotation: node.rotation,
  skewX: node.skew.x,
  alpha: node.alpha,
})

/** Places a node from where it rests. */
export function poseNode(node: Container, rest: NodePose, pose: UnitPose = atRest): void {
  node.position.set(rest.x + pose.dx, rest.y + pose.dy)
  node.scale.set(rest.scaleX * pose.scale, rest.scaleY * pose.scale)
  node.rotation = rest.rotation + pose.rotation
  node.skew.x = rest.skewX + (pose.skewX ?? 0)
  node.alpha = rest.alpha * pose.alpha
}
