import type { Rect } from '../../geometry/transform.ts'
import type { Size } from '../../layers/mask.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import type { LayoutHints } from './componentGroup.ts'

export const pollOptionKeys = ['a', 'b', 'c', 'd'] as const

/** The place of one part of a question, counted from the group's corner. */
export interface ComponentSlot extends Rect {
  /** "question", "countdown", "option:a", "tally:a" and so on. */
  key: string
  fontSize: number
  align: 'left' | 'center' | 'right'
  constraints: { hMode: string; vMode: string }
  hidden?: boolean
}
type Place = Omit<ComponentSlot, 'key'>
/** For so many answers. */
type Arrange = (size: Size, count: number) => Arrangement
interface Arrangement {
  question: Place
  countdown: Place
  answer(index: number): { option: Place; tally: Place }
}

function at([x, y, width, height]: [number, number, number, number], fontSize: number, more: Partial<Place> = {}) {
  const place: Place = {
    x: Math.round(x),
    y: Math.round(y),
    width: Math.round(width),
    height: Math.round(height),
    fontSize: Math.max(1, Math.round(fontSize)),
    align: 'center',
    constraints: { hMode: 'scale', vMode: 'scale' },
  }
  return { ...place, ...more }
}
const held = (hMode: string, vMode = 'top') => ({ constraints: { hMode, vMode } })
const flushLeft = { align: 'left' } as const
const flushRight = { align: 'right', ...held('right') } as const

/** How much larger the words of an answer can be where fewer than four share the room. */
const growth = (count: number) => (count <= 2 ? 1.4 : 1)

const stackedRows: Arrange = ({ width: w, height: h }, count) => {
  const [margin, gap] = [0.055 * w, 0.022 * h]
  const row = (0.62 * h - (count - 1) * gap) / count
  return {
    question: at([margin, 0.045 * h, w - 2 * margin, 0.155 * h], 0.042 * h),
    countdown: at([0.33 * w, 0.215 * h, 0.34 * w, 0.062 * h], 0.038 * h, held('center')),
    answer(index) {
      const top = 0.305 * h + index * (row + gap)
      return {
        option: at([margin, top, w - 2 * margin, row], 0.026 * h * growth(count)),
        tally: at([0.76 * w - margin, top, 0.24 * w, row], 0.02 * h, { ...flushRight, hidden: true }),
      }
    },
  }
}

const twoByTwo: Arrange = ({ width: w, height: h }, count) => {
  const [margin, across, down, strip] = [0.042 * w, 0.021 * w, 0.028 * h, 0.055 * h]
  const [width, height] = [(w - 2 * margin - across) / 2, count > 2 ? (0.64 * h - down) / 2 : 0.64 * h]
  return {
    question: at([margin, 0.055 * h, 0.7 * w, 0.19 * h], 0.046 * w, flushLeft),
    countdown: at([0.8 * w, 0.055 * h, 0.16 * w, 0.15 * h], 0.042 * w, held('right')),
    answer(index) {
      const isAlone = index === count - 1 && index % 2 === 0
      const x = isAlone ? (w - width) / 2 : margin + (index % 2) * (width + across)
      const y = 0.3 * h + Math.floor(index / 2) * (height + down)
      return {
        option: at([x, y, width, height - strip - 0.006 * h], 0.029 * w * growth(count)),
        tally: at([x, y + height - strip, width, strip], 0.019 * w),
      }
    },
  }
}

const listWithTallies: Arrange = ({ width: w, height: h }, count) => {
  const [margin, gap] = [0.042 * w, 0.0185 * h]
  const row = (0.7595 * h - (count - 1) * gap) / count
  return {
    question: at([margin, 0.046 * h, 0.755 * w, 0.12 * h], 0.031 * w, flushLeft),
    countdown: at([0.859 * w, 0.046 * h, 0.099 * w, 0.12 * h], 0.031 * w, held('right')),
    answer(index) {
      const top = 0.204 * h + index * (row + gap)
      return {
        option: at([margin, top, 0.64 * w, row], 0.027 * w * growth(count)),
        tally: at([0.693 * w, top, 0.266 * w, row], 0.023 * w, held('right')),
      }
    },
  }
}

const singleRow: Arrange = ({ width: w, height: h }, count) => {
  const [margin, gap] = [0.021 * w, 0.01 * w]
  const width = (w - 2 * margin - (count - 1) * gap) / count
  return {
    question: at([margin, 0.09 * h, 0.76 * w, 0.34 * h], 0.2 * h, flushLeft),
    countdown: at([0.82 * w, 0.08 * h, 0.16 * w, 0.3 * h], 0.18 * h, held('right')),
    answer(index) {
      const x = margin + index * (width + gap)
      return {
        option: at([x, 0.5 * h, width, 0.38 * h], 0.16 * h),
        tally: at([x, 0.5 * h, width, 0.38 * h], 0.12 * h, { align: 'right', hidden: true }),
      }
    },
  }
}

const tallPanel: Arrange = ({ width: w, height: h }, count) => {
  const [margin, gap] = [0.055 * w, 0.03 * h]
  const row = (0.55 * h - (count - 1) * gap) / count
  return {
    question: at([margin, 0.035 * h, w - 2 * margin, 0.14 * h], 0.06 * w, flushLeft),
    countdown: at([margin, 0.8 * h, w - 2 * margin, 0.09 * h], 0.05 * w, held('stretch', 'bottom')),
    answer(index) {
      const top = 0.2 * h + index * (row + gap)
      return {
        option: at([margin, top, 0.71 * w - 2 * margin, row], 0.045 * w * growth(count)),
        tally: at([0.74 * w - margin, top, 0.26 * w, row], 0.04 * w, flushRight),
      }
    },
  }
}

const arrangements: Record<'full' | 'phone' | 'stage' | 'lower-third' | 'side-third', Arrange> = {
  full: twoByTwo,
  phone: stackedRows,
  stage: listWithTallies,
  'lower-third': singleRow,
  'side-third': tallPanel,
}
export type QuestionLayoutId = keyof typeof arrangements
export const isQuestionLayout = (id: string | undefined): id is QuestionLayoutId =>
  Object.hasOwn(arrangements, id ?? '')

/** The answers that are shown share the room; another has the place that it would have among all. */
export function questionSlots(
  layoutId: QuestionLayoutId,
  size: Size,
  shown: readonly string[] = pollOptionKeys,
): ComponentSlot[] {
  const arrange = arrangements[layoutId]
  const all = arrange(size, pollOptionKeys.length)
  const arrangement = shown.length ? arrange(size, shown.length) : all
  const answers = pollOptionKeys.flatMap((key, index) => {
    const { option, tally } = shown.includes(key) ? arrangement.answer(shown.indexOf(key)) : all.answer(index)
    return [
      { key: `option:${key}`, ...option },
      { key: `tally:${key}`, ...tally },
    ]
  })
  const { question, countdown } = arrangement
  const alone = { height: size.height - 2 * question.y, fontSize: Math.round(question.fontSize * 1.5) }
  return [{ key: 'question', ...question, ...(!shown.length && alone) }, { key: 'countdown', ...countdown }, ...answers]
}

/** From this share of the canvas on, a box counts as running across it. */
const stripRatio = 0.8

export function chooseComponentLayout(
  { width, height }: Size,
  { layoutId, formatId, canvas, remembered }: LayoutHints & { remembered?: string | undefined } = {},
): QuestionLayoutId {
  if (isQuestionLayout(layoutId)) return layoutId
  if (normalizeFormatId(formatId) === 'stage') return 'stage'
  if (canvas && canvas.width > 0 && canvas.height > 0) {
    const [isWide, isTall] = [width >= canvas.width * stripRatio, height >= canvas.height * stripRatio]
    if (isWide !== isTall) return isWide ? 'lower-third' : 'side-third'
  }
  const isLandscape = width >= height
  if (remembered === 'stage' && isLandscape) return remembered
  if (remembered === 'lower-third' && width >= 2 * height) return remembered
  if (remembered === 'side-third' && !isLandscape && height < 1.6 * width) return remembered
  return isLandscape ? 'full' : 'phone'
}
