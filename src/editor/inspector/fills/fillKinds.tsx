import AutoAwesomeMotionOutlined from '@mui/icons-material/AutoAwesomeMotionOutlined'
import AutoFixHighOutlined from '@mui/icons-material/AutoFixHighOutlined'
import FormatColorFill from '@mui/icons-material/FormatColorFill'
import Gradient from '@mui/icons-material/Gradient'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import Texture from '@mui/icons-material/Texture'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import type { ComponentType, ReactNode } from 'react'
import { isPaintFill, type Fill } from '../../../fills/fill.ts'
import { getFillTypeLabel, liveInputFillOption, motionFillOption } from '../../../fills/fillMenu.ts'
import { getGeneratorManifest } from '../../../fills/generators/registry.ts'
import { recipeOf } from '../../../fills/motionFills.ts'
import { getWarpManifest } from '../../../fills/warpManifests.ts'
import { MotionFillEditor, WarpFillEditor } from './animatedEditors.tsx'
import { EffectParamsEditor, RepeaterControls } from './effectEditors.tsx'
import type { FillEditorProps } from './fillStack.ts'
import { ImageFillControl } from './ImageFillControl.tsx'
import { LiveInputFillPicker } from './LiveInputFillPicker.tsx'
import { mediaName } from './mediaOfFill.tsx'
import { ColorFillControl, GradientFillControl, RepeatFillControl } from './paintEditors.tsx'
import { VideoFillPlaybackControls } from './VideoFillPlaybackControls.tsx'

interface FillKind {
  label: string
  icon: ReactNode
  Editor: ComponentType<FillEditorProps>
  /** What tells this one from others of its kind. */
  summaryOf?: (fill: Fill) => string | undefined
}

const ClipFillControl = (props: FillEditorProps) => (
  <>
    <ImageFillControl {...props} />
    <VideoFillPlaybackControls {...props} />
  </>
)
const paint = (
  type: string,
  icon: ReactNode,
  Editor: FillKind['Editor'],
  summaryOf?: FillKind['summaryOf'],
): FillKind => ({
  label: getFillTypeLabel(type),
  icon,
  Editor,
  summaryOf,
})

const kinds: Record<string, FillKind> = {
  color: paint('color', <FormatColorFill />, ColorFillControl),
  gradient: paint('gradient', <Gradient />, GradientFillControl, ({ gradient }) =>
    gradient?.type === 'radial' ? 'Radial' : `Linear ${Math.round(gradient?.angle ?? 0)}°`,
  ),
  image: paint('image', <ImageOutlined />, ImageFillControl, ({ image = {} }) =>
    image.source ? 'Slide' : image.src || image.assetHash || image.assetRef ? mediaName(image) : 'No image',
  ),
  video: paint('video', <MovieOutlined />, ClipFillControl, ({ video = {} }) =>
    video.src || video.assetHash || video.assetRef ? mediaName(video) : 'No video',
  ),
  repeat: paint('repeat', <Texture />, RepeatFillControl),
  'video-live-input': { label: liveInputFillOption.label, icon: <VideocamOutlined />, Editor: LiveInputFillPicker },
  'video-generative': {
    label: motionFillOption.label,
    icon: <AutoAwesomeMotionOutlined />,
    Editor: MotionFillEditor,
    summaryOf: (fill) => getGeneratorManifest(recipeOf(fill)?.generator)?.label,
  },
}
export const effectAccent = '#c084fc'

export function kindOfFill(fill: Pick<Fill, 'type' | 'video'>): FillKind {
  const { type, video } = fill
  const source = type === 'video' && (video?.source?.kind ?? (video?.liveInput && 'live-input'))
  if (isPaintFill(fill)) return kinds[`${type}-${source}`] ?? kinds[type]!
  const Editor = getWarpManifest(type) ? WarpFillEditor : type === 'repeater' ? RepeaterControls : EffectParamsEditor
  return { label: getFillTypeLabel(type), icon: <AutoFixHighOutlined />, Editor }
}
