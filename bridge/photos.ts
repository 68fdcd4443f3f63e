/** Unpacks a JPEG picture beside the page's own work, into a frame that a video track takes. */
export async function decodePhoto(jpeg: Uint8Array): Promise<VideoFrame> {
  const decoder = new ImageDecoder({ type: 'image/jpeg', data: jpeg as Uint8Array<ArrayBuffer> })
  try {
    const { image } = await decoder.decode()
    const frame = new VideoFrame(image, { timestamp: Math.round(performance.now() * 1000) })
    image.close()
    return frame
  } finally {
    decoder.close()
  }
}
