export interface TranslationRequest {
  text: string
  from: string
  to: string
}
export interface TranslationResult {
  translated: string
  /** 0 to 1, of services that tell. */
  confidence?: number
  providerId: string
}
export interface TranslationProvider {
  id: string
  /** Fails with a message for the user. */
  translate(request: TranslationRequest): Promise<TranslationResult>
}
/** While the audience follows, or asked for in the editor, where somebody reads it before it is shown. */
export type TranslationMode = 'live' | 'reviewed'

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Asks one service after the other, until one answers. */
export class TranslationRegistry {
  private readonly providers = new Map<string, TranslationProvider>()
  private readonly orders: Record<TranslationMode, string[]> = { live: [], reviewed: [] }

  register(
    provider: TranslationProvider,
    { modes = ['live', 'reviewed'], priority = false }: { modes?: TranslationMode[]; priority?: boolean } = {},
  ): void {
    this.providers.set(provider.id, provider)
    for (const mode of modes) {
      const others = this.orders[mode].filter((id) => id !== provider.id)
      this.orders[mode] = priority ? [provider.id, ...others] : [...others, provider.id]
    }
  }
  unregister(id: string): void {
    this.providers.delete(id)
    for (const mode of ['live', 'reviewed'] as const) this.setOrder(mode, this.orders[mode])
  }
  get(id: string): TranslationProvider | undefined {
    return this.providers.get(id)
  }
  list(mode: TranslationMode): TranslationProvider[] {
    return this.orders[mode].flatMap((id) => this.providers.get(id) ?? [])
  }
  setOrder(mode: TranslationMode, ids: readonly string[]): void {
    this.orders[mode] = ids.filter((id) => this.providers.has(id))
  }
  activeId(mode: TranslationMode): string | null {
    return this.orders[mode][0] ?? null
  }

  async translate(
    request: TranslationRequest,
    { mode = 'live' }: { mode?: TranslationMode } = {},
  ): Promise<TranslationResult> {
    const providers = this.list(mode)
    if (!providers.length) throw new Error(`No translation providers registered for mode '${mode}'`)
    let lastError: unknown
    for (const provider of providers) {
      try {
        return await provider.translate(request)
      } catch (error) {
        lastError = error
        console.warn(`[translation] provider '${provider.id}' (${mode}) failed, falling back:`, error)
      }
    }
    throw lastError ?? new Error(`All translation providers failed for mode '${mode}'`)
  }

  /** One after the other: public services refuse callers that come too fast. */
  async translateBatch(
    requests: readonly TranslationRequest[],
    { mode = 'live', delayMs = 300 }: { mode?: TranslationMode; delayMs?: number } = {},
  ): Promise<TranslationResult[]> {
    const results: TranslationResult[] = []
    for (const [index, request] of requests.entries()) {
      if (index && delayMs > 0) await wait(delayMs)
      results.push(await this.translate(request, { mode }))
    }
    return results
  }
}
