import * as members from './enumerations.ts'
import { enumFromJSON, enumToJSON } from './fields.ts'

const mapped = {
  urlRoot: members.UrlRoot,
  musicKey: members.MusicKey,
  effectDirection: members.EffectDirection,
  shapeType: members.ShapeType,
  textScaleBehavior: members.TextScaleBehavior,
  textListNumberType: members.TextListNumberType,
  liveVideoDeviceType: members.LiveVideoDeviceType,
  scaleAlignment: members.ScaleAlignment,
  timerVisibilityCriterion: members.TimerVisibilityCriterion,
  videoCountdownVisibilityCriterion: members.VideoCountdownVisibilityCriterion,
  audioCountdownVisibilityCriterion: members.AudioCountdownVisibilityCriterion,
  playlistItemSourceType: members.PlaylistItemSourceType,
  playbackMarkerIdentifier: members.PlaybackMarkerIdentifier,
  keyCode: members.KeyCode,
  blendMode: members.BlendMode,
  actionType: members.ActionType,
  clearTargetLayer: members.ClearTargetLayer,
  completionTargetType: members.CompletionTargetType,
}
type Name = keyof typeof mapped

const pairs = Object.fromEntries(
  Object.entries(mapped).flatMap(([name, one]) => [
    [`${name}FromJSON`, (json: unknown) => enumFromJSON(one, json)],
    [`${name}ToJSON`, (number: number) => enumToJSON(one, number)],
  ]),
) as unknown as Record<`${Name}FromJSON`, (json: unknown) => number> &
  Record<`${Name}ToJSON`, (number: number) => string>

export const {
  urlRootFromJSON,
  urlRootToJSON,
  musicKeyFromJSON,
  musicKeyToJSON,
  effectDirectionFromJSON,
  effectDirectionToJSON,
  shapeTypeFromJSON,
  shapeTypeToJSON,
  textScaleBehaviorFromJSON,
  textScaleBehaviorToJSON,
  textListNumberTypeFromJSON,
  textListNumberTypeToJSON,
  liveVideoDeviceTypeFromJSON,
  liveVideoDeviceTypeToJSON,
  scaleAlignmentFromJSON,
  scaleAlignmentToJSON,
  timerVisibilityCriterionFromJSON,
  timerVisibilityCriterionToJSON,
  videoCountdownVisibilityCriterionFromJSON,
  videoCountdownVisibilityCriterionToJSON,
  audioCountdownVisibilityCriterionFromJSON,
  audioCountdownVisibilityCriterionToJSON,
  playlistItemSourceTypeFromJSON,
  playlistItemSourceTypeToJSON,
  playbackMarkerIdentifierFromJSON,
  playbackMarkerIdentifierToJSON,
  keyCodeFromJSON,
  keyCodeToJSON,
  blendModeFromJSON,
  blendModeToJSON,
  actionTypeFromJSON,
  actionTypeToJSON,
  clearTargetLayerFromJSON,
  clearTargetLayerToJSON,
  completionTargetTypeFromJSON,
  completionTargetTypeToJSON,
} = pairs
