/** Node has no `XMLHttpRequest`: as much of one as an upload needs, on real calls. */
export class UploadRequest extends EventTarget {
  readonly upload = new EventTarget()
  status = 0
  private request = { url: '', method: '', headers: new Headers() }
  private answer: Response | null = null

  open(method: string, url: string): void {
    Object.assign(this.request, { method, url })
  }
  setRequestHeader = (name: string, value: string): void => this.request.headers.set(name, value)
  getResponseHeader = (name: string): string | null => this.answer?.headers.get(name) ?? null

  async send(body: Blob): Promise<void> {
    const half = { loaded: body.size / 2, total: body.size, lengthComputable: true }
    this.upload.dispatchEvent(Object.assign(new Event('progress'), half))
    this.answer = await fetch(this.request.url, { ...this.request, body }).catch(() => null)
    this.status = this.answer?.status ?? 0
    this.dispatchEvent(new Event('loadend'))
  }
}
