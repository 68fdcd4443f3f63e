import { loadDocLinks, removeDocLink, setDocLinkStatus } from '../document/drive/docLinks.ts'

const linksOf = async (provider: string) => (await loadDocLinks()).filter((link) => link.provider === provider)

export const linkedDocuments = {
  async markDisconnected(provider: string): Promise<void> {
    for (const { id } of await linksOf(provider)) await setDocLinkStatus(id, 'disconnected')
  },
  async forget(provider: string): Promise<void> {
    for (const { id } of await linksOf(provider)) await removeDocLink(id)
  },
}
