// A button beside the app. Within a form it doesn't send that.

export function makeButton(name: string, press?: () => unknown): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.textContent = name
  if (press) button.addEventListener('click', press)
  return button
}
