// Says what keeps the last change from being shown: the app in the frame is still the one from before.

export function showBuildFailures(panel: HTMLElement): void {
  const text = document.createElement('pre')
  text.className = 'failure'
  text.hidden = true
  panel.prepend(text)
  const failures = new EventSource('/dev/failures')
  failures.onmessage = ({ data }: MessageEvent<string>) => {
    text.textContent = JSON.parse(data) as string
    text.hidden = text.textContent === ''
  }
}
