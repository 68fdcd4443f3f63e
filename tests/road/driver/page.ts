import sharp from 'sharp'
import type { BrowserLink } from './browserLink.ts'
import { readKeys } from './keys.ts'
import { Picture, type Box } from './picture.ts'
import { sleep, within } from './within.ts'

export type Point = [x: number, y: number]
interface AxNode {
  ignored?: boolean
  backendDOMNodeId?: number
  role?: { value: string }
  name?: { value: string }
}

interface NamedNode {
  id: number
  name: string
  isControl: boolean
  isGroup: boolean
  isMenuEntry: boolean
}

/** Pressed before others of the same name, such as a heading or a label. */
const controls =
  /^(button|menuitem.*|tab|link|textbox|searchbox|checkbox|radio|switch|combobox|option|treeitem|slider|spinbutton)$/

/** Where to press an element; null while something else lies over it or it is out of sight. */
function findPressPoint(this: Element): Point | null {
  // A busy page shows a menu that grows at the same place twice. No function in here may have a name: benches are
  // compiled in a way that the page would not understand.
  const isMoving = document
    .getAnimations()
    .some(
      ({ effect, playState }) =>
        playState === 'running' &&
        (effect as KeyframeEffect).target?.contains(this) &&
        (effect as KeyframeEffect).getKeyframes().some((frame) => 'transform' in frame) &&
        Number.isFinite(effect!.getComputedTiming().endTime),
    )
  if (isMoving) return null
  this.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const { left, top, width, height } = this.getBoundingClientRect()
  const point: Point = [left + width / 2, top + height / 2]
  const hit = document.elementFromPoint(...point)
  return width && height && hit && (this.contains(hit) || hit.contains(this)) ? point : null
}

function isSwitchedOff(this: Element): boolean {
  return this.matches(':disabled, [aria-disabled=true]')
}

interface Clip {
  x: number
  y: number
  width: number
  height: number
}
function placeOf(this: Element): Clip {
  const { left, top, width, height } = this.getBoundingClientRect()
  return { x: left, y: top, width, height }
}
/** The browser can do this itself, but one such picture asked for before the last has come leaves the window shifted. */
async function cutOut(png: Buffer, clip: Clip): Promise<Buffer> {
  const whole = await sharp(png).metadata()
  const [left, top] = [Math.max(0, Math.round(clip.x)), Math.max(0, Math.round(clip.y))]
  const width = Math.min(Math.floor(clip.width), whole.width - left)
  const height = Math.min(Math.floor(clip.height), whole.height - top)
  return sharp(png).extract({ left, top, width, height }).toBuffer()
}

interface Evaluated {
  result: { value: unknown }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}
/** Answers the script's value, or the value of its promise. */
export async function evaluate<Answer>(send: BrowserLink['send'], expression: string): Promise<Answer> {
  const { result, exceptionDetails } = await send<Evaluated>('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value as Answer
}

/** One window, used as a person would: by what it shows, with real input events. */
export class Page {
  constructor(
    protected readonly link: BrowserLink,
    readonly targetId: string,
    protected readonly session: string,
  ) {}

  static async attach(link: BrowserLink, targetId: string): Promise<Page> {
    const { sessionId } = await link.send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })
    const page = new Page(link, targetId, sessionId)
    // Without a window manager nobody else carries a drag from one element to another.
    await page.send('Input.setInterceptDrags', { enabled: true })
    return page
  }

  send<Answer = Record<string, unknown>>(method: string, params: Record<string, unknown> = {}): Promise<Answer> {
    return this.link.send<Answer>(method, params, this.session)
  }

  async run<Answer>(script: string): Promise<Answer> {
    return evaluate<Answer>((method, params) => this.send(method, params), script)
  }

  // what is there

  private async namedNodes(): Promise<NamedNode[]> {
    const { nodes } = await this.send<{ nodes: AxNode[] }>('Accessibility.getFullAXTree')
    return nodes
      .filter((node) => !node.ignored && node.backendDOMNodeId && node.name?.value)
      .map((node) => ({
        id: node.backendDOMNodeId!,
        name: node.name!.value.replaceAll('\u200b', '').trim(),
        isControl: controls.test(node.role?.value ?? ''),
        isGroup: node.role?.value === 'group',
        isMenuEntry: node.role?.value.startsWith('menuitem') ?? false,
      }))
  }

  /** The control of this name; else one whose name begins with it; else any element that shows it. */
  private async find(name: string): Promise<number> {
    const nodes = await this.namedNodes()
    const found =
      // On the screen first: the menu bar can have an entry of the same name.
      nodes.find((node) => node.isControl && !node.isMenuEntry && node.name === name) ??
      nodes.find((node) => node.isControl && node.name === name) ??
      nodes.find((node) => node.isControl && node.name.startsWith(name)) ??
      nodes.find((node) => node.name === name)
    if (found) return found.id
    const names = new Set(nodes.filter((node) => node.isControl).map((node) => node.name))
    throw new Error(`Nothing is named "${name}". There are: ${Array.from(names).join(', ') || 'no controls'}`)
  }

  private async callOn<Answer>(id: number, call: (this: Element, ...values: never[]) => Answer): Promise<Answer> {
    const { object } = await this.send<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId: id })
    const functionDeclaration = `function (...values) {
      const element = this instanceof Element ? this : this.parentElement
      return (${call.toString()}).apply(element, values)
    }`
    const { result } = await this.send<{ result: { value: Answer } }>('Runtime.callFunctionOn', {
      objectId: object.objectId,
      functionDeclaration,
      returnByValue: true,
    })
    return result.value
  }

  async has(name: string): Promise<boolean> {
    return (await this.namedNodes()).some((node) => node.name === name)
  }
  /** How many elements carry this test id. */
  count(testId: string): Promise<number> {
    return this.run(`document.querySelectorAll('[data-testid="${testId}"]').length`)
  }
  async isOn(name: string): Promise<boolean> {
    return this.callOn(await this.find(name), function () {
      const input = this.matches('input') ? this : this.querySelector('input')
      if (input) return (input as HTMLInputElement).checked
      return ['aria-checked', 'aria-pressed', 'aria-selected'].some((state) => this.getAttribute(state) === 'true')
    })
  }
  isOff = async (name: string): Promise<boolean> => !(await this.isOn(name))

  // mouse

  private mouse(type: string, [x, y]: Point, values: Record<string, unknown> = {}) {
    return this.send('Input.dispatchMouseEvent', { type, x, y, ...values })
  }
  async click(point: Point, { button = 'left', times = 1, modifiers = 0 } = {}): Promise<void> {
    await this.mouse('mouseMoved', point, { modifiers })
    for (let clickCount = 1; clickCount <= times; clickCount++) {
      await this.mouse('mousePressed', point, { button, clickCount, modifiers })
      await this.mouse('mouseReleased', point, { button, clickCount, modifiers })
    }
  }
  private async restingPoint(look: () => Promise<Point | null>, isHidden: string): Promise<Point> {
    let point: Point | null = null
    await within(30, async () => {
      const before = String(point)
      point = await look()
      if (!point) throw new Error(isHidden)
      return String(point) === before
    })
    return point!
  }
  /** Waits until the control is there, switched on, stands still and nothing lies over it. */
  async press(name: string, options: { button?: string; times?: number; modifiers?: number } = {}): Promise<void> {
    // What the last press began may have switched it off for a moment. What stays so is pressed all the same.
    const until = performance.now() + 10_000
    const look = async () => {
      const id = await this.find(name)
      if (performance.now() < until && (await this.callOn(id, isSwitchedOff)))
        throw new Error(`"${name}" is switched off`)
      return this.callOn(id, findPressPoint)
    }
    await this.click(await this.restingPoint(look, `"${name}" is hidden or covered`), options)
  }
  /** The element with this test id, counted from 1. */
  async pressTest(testId: string, number = 1): Promise<void> {
    const element = `document.querySelectorAll('[data-testid="${testId}"]')[${number - 1}]`
    const look = () => this.run<Point | null>(`(${findPressPoint.toString()}).call(${element})`)
    await this.click(await this.restingPoint(look, `Number ${number} of "${testId}" is hidden or covered`))
  }

  /** Presses at one point of the window and lets go at another, with steps between as a hand makes them. */
  async dragPoints(from: Point, to: Point, steps = 8): Promise<void> {
    let dragged: unknown = null
    const stop = this.link.on('Input.dragIntercepted', this.session, ({ data }) => (dragged = data))
    const drag = (type: string, [x, y]: Point) => this.send('Input.dispatchDragEvent', { type, x, y, data: dragged })
    await this.mouse('mouseMoved', from)
    await this.mouse('mousePressed', from, { button: 'left', clickCount: 1 })
    for (let step = 1; step <= steps; step++) {
      const at: Point = [from[0] + ((to[0] - from[0]) * step) / steps, from[1] + ((to[1] - from[1]) * step) / steps]
      if (dragged) await drag(step === steps ? 'dragEnter' : 'dragOver', at)
      else await this.mouse('mouseMoved', at, { button: 'left', buttons: 1 })
    }
    if (dragged) {
      await drag('dragOver', to)
      await drag('drop', to)
    }
    await this.mouse('mouseReleased', to, { button: 'left', clickCount: 1 })
    stop()
  }
  /** Files from another program, let go over a point of the window. */
  async dropFiles(files: string[], [x, y]: Point): Promise<void> {
    const data = { items: [], files, dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'dragOver', 'drop'])
      await this.send('Input.dispatchDragEvent', { type, x, y, data })
  }

  // the slide being edited; points and boxes in its own units

  /** Waits until the slide is there and stands still, and for menus that fade: they take what is pressed. */
  async slidePoint([x, y]: Point, unitsWide = 1920): Promise<Point> {
    await within(5, () => this.run<boolean>(`!document.querySelector('.MuiModal-root')`)).catch(() => {})
    let place: [left: number, top: number, width: number] = [0, 0, 0]
    await within(40, async () => {
      const before = String(place)
      place = await this.run<typeof place>(`(() => {
        const { left, top, width } = document.querySelector('[data-editor-overlay]').getBoundingClientRect()
        return [left, top, width]
      })()`)
      return place[2] > 0 && String(place) === before
    })
    const [left, top, width] = place
    const scale = width / unitsWide
    return [left + x * scale, top + y * scale]
  }
  async drag(from: Point, to: Point): Promise<void> {
    await this.dragPoints(await this.slidePoint(from), await this.slidePoint(to))
  }
  dragBox([x, y, width, height]: Box): Promise<void> {
    return this.drag([x, y], [x + width, y + height])
  }

  // keyboard

  async key(keys: string, times = 1): Promise<void> {
    const events = readKeys(keys)
    for (let time = 0; time < times; time++) {
      for (const event of events)
        await this.send('Input.dispatchKeyEvent', { type: event.text ? 'keyDown' : 'rawKeyDown', ...event })
      for (const event of events.toReversed())
        await this.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event, text: undefined })
    }
  }
  /** A field that a press opens may come a moment later, and what is typed before is lost. */
  private async fieldFocused(): Promise<void> {
    const isField = `(({ activeElement: one }) => one.matches('input, textarea') || one.isContentEditable)(document)`
    // Without one, the keys are for whatever has the focus.
    await within(5, () => this.run<boolean>(isField)).catch(() => {})
  }
  async type(text: string): Promise<void> {
    await this.fieldFocused()
    for (const letter of text) await this.key(letter === '\n' ? 'Enter' : letter)
  }
  /** All at once, as from the clipboard. */
  async paste(text: string): Promise<void> {
    await this.fieldFocused()
    await this.send('Input.insertText', { text })
  }

  // what it looks like

  /** The whole window, or the element of this name. */
  async picture(name?: string): Promise<Picture> {
    if (!name) return this.take()
    // Else "Slide" would find a control whose name begins so.
    const group = (await this.namedNodes()).find((node) => node.isGroup && node.name === name)
    return this.take(await this.callOn(group?.id ?? (await this.find(name)), placeOf))
  }
  /** What the slides panel shows of a slide, counted from 1. */
  async slideTile(number: number): Promise<Picture> {
    const image = `document.querySelectorAll('[data-testid=slide-tile]')[${number - 1}].querySelector('img')`
    return this.take(await this.run<Clip>(`(${placeOf.toString()}).call(${image})`))
  }
  private async take(clip?: Clip): Promise<Picture> {
    // A picture asked for while the page changes may never come; on a busy machine it comes late.
    const asked: Promise<{ data: string }>[] = []
    while (asked.length < 6) {
      asked.push(this.send('Page.captureScreenshot', { format: 'png' }))
      asked.at(-1)!.catch(() => {})
      const answer = await Promise.race([...asked, sleep(3000 * Math.min(asked.length, 2))])
      const png = answer && Buffer.from(answer.data, 'base64')
      if (png) return Picture.read(clip ? await cutOut(png, clip) : png)
    }
    throw new Error('The window did not draw.')
  }
  /** Every frame that the window draws meanwhile, each with its time. */
  async film(forMs: number, meanwhile: () => unknown = () => {}): Promise<Picture[]> {
    const frames: { png: Buffer; atMs: number }[] = []
    const stop = this.link.on('Page.screencastFrame', this.session, (frame) => {
      const { data, metadata, sessionId } = frame as {
        data: string
        metadata: { timestamp: number }
        sessionId: number
      }
      frames.push({ png: Buffer.from(data, 'base64'), atMs: metadata.timestamp * 1000 })
      this.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
    })
    await this.send('Page.startScreencast', { format: 'png' })
    const until = performance.now() + forMs
    await meanwhile()
    await new Promise((resolve) => setTimeout(resolve, Math.max(0, until - performance.now())))
    await this.send('Page.stopScreencast')
    stop()
    return Promise.all(
      frames.map(async ({ png, atMs }) => Object.assign(await Picture.read(png), { atMs: atMs - frames[0]!.atMs })),
    )
  }
}
