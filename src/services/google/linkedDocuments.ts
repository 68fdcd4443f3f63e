export interface DocLink {
  id: string
  provider: string
  status?: string
}
/** The list of documents that live at an outside service. Its area joins with `joinDocLinks`. */
export interface DocLinks {
  loadDocLinks(): Promise<DocLink[]>
  setDocLinkStatus(id: string, status: string): Promise<unknown>
  removeDocLink(id: string): Promise<unknown>
}

let docLinks: DocLinks | null = null
export const joinDocLinks = (links: DocLinks): void => void (docLinks = links)

const linksOf = async (provider: string) =>
  ((await docLinks?.loadDocLinks()) ?? []).filter((link) => link.provider === provider)

export const linkedDocuments = {
  async markDisconnected(provider: string): Promise<void> {
    for (const { id, status } of await linksOf(provider))
      if (status !== 'disconnected') await docLinks!.setDocLinkStatus(id, 'disconnected')
  },
  async forget(provider: string): Promise<void> {
    for (const { id } of await linksOf(provider)) await docLinks!.removeDocLink(id)
  },
}
