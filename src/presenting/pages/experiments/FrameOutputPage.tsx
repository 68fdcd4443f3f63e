import { useEffect, useRef } from 'react'
import { internalApi } from '../../../../bridge/contract.ts'
import { createPageClient, type PageLink } from '../../../../bridge/pageClient.ts'

type Frame = Parameters<NonNullable<typeof internalApi.fanOutFrame.signature>>[0]

function draw(canvas: HTMLCanvasElement, { width, height, buffer }: Frame): void {
  Object.assign(canvas, { width, height })
  canvas.getContext('2d')?.putImageData(new ImageData(new Uint8ClampedArray(buffer), width, height), 0, 0)
}

/** Shows the frames that the host hands out, and asks for the next one when it is done. */
export function FrameOutputPage() {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const { host } = globalThis as { host?: PageLink }
    if (!host) return
    // Takes the line over from the page's usual objects, which nobody uses here.
    const client = createPageClient(host)
    return client.subscribe(internalApi.fanOutFrame, (value) => {
      const frame = value as Frame
      if (canvasRef.current) draw(canvasRef.current, frame)
      client.send(internalApi.fanOutAck, [frame.seq])
    })
  }, [])
  return <canvas ref={canvasRef} style={{ position: 'fixed', inset: 0, width: '100%', height: '100%' }} />
}
