// The camera and the microphone of a page.

/** Rejects when the browser or its user gives none. */
export async function openMedia(wanted: MediaStreamConstraints): Promise<MediaStream> {
  // The type library assumes that every page has them.
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) throw new Error('Browsers give pages without https no camera and no microphone')
  return mediaDevices.getUserMedia(wanted)
}
