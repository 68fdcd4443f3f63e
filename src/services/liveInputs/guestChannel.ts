import { Centrifuge } from 'centrifuge'
import type { GuestSlotConfig } from '../../../bridge/areas/liveInputs.ts'

/** The road between a guest's phone and the page in which their call ends. */
export interface GuestChannel {
  /** Also starts listening. */
  onMessage(take: (data: unknown) => void): () => void
  /** Each time the channel is joined, also after the connection was lost. */
  onSubscribed(run: () => void): () => void
  publish(message: object): Promise<void>
  close(): void
}

export function openGuestChannel({
  wsUrl,
  operatorToken,
  channel,
}: Pick<GuestSlotConfig, 'wsUrl' | 'operatorToken' | 'channel'>): GuestChannel {
  const client = new Centrifuge(wsUrl, { token: operatorToken })
  const subscription = client.newSubscription(channel)
  client.connect()
  return {
    onMessage(take) {
      const listener = ({ data }: { data: unknown }) => take(data)
      subscription.on('publication', listener)
      subscription.subscribe()
      return () => void subscription.off('publication', listener)
    },
    onSubscribed(run) {
      const listener = () => run()
      subscription.on('subscribed', listener)
      return () => void subscription.off('subscribed', listener)
    },
    async publish(message) {
      await subscription.publish(message)
    },
    close() {
      subscription.unsubscribe()
      client.disconnect()
    },
  }
}
