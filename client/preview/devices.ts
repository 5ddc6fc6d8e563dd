// Shows the app on a simulated device, and tells it which.

import { getCookie } from '../browser/cookies'
import type { AppFrame } from './appFrame'

interface DeviceSize {
  /** The kind of device, "-" and how it is held. */
  type: string
  width?: number
  height?: number
}

const DEVICES: readonly DeviceSize[] = [
  { type: 'smartphone-vertical', width: 360, height: 640 },
  { type: 'smartphone-horizontal', width: 640, height: 360 },
  { type: 'tablet-vertical', width: 768, height: 1024 },
  { type: 'tablet-horizontal', width: 1024, height: 768 },
  { type: 'desktop' },
]
const DESKTOP = DEVICES.length - 1
const COOKIE = 'previewDevice'
const COOKIE_SECONDS = 999 * 24 * 3600
/** Pixels between the top of the area and that of a device which is too high for it. */
const MARGIN = 10

export class DeviceHandler {
  private readonly buttons = document.querySelectorAll<HTMLButtonElement>('#preview-actions-select .btn')
  private readonly deviceCase = document.getElementById('simulator-device')!

  constructor(private readonly frame: AppFrame) {
    for (const [device, button] of this.buttons.entries())
      button.addEventListener('click', () => this.clickDevice(device))
  }

  /** `wanted`: a type that the page's address names. Otherwise it is the device that was last chosen. */
  start(wanted: string): void {
    if (wanted) this.setDevice(indexOf(wanted))
    else this.setDevice(Number(getCookie(COOKIE)))
  }

  setDevice(index: number): void {
    const device = DEVICES[index] ? index : 0
    const { type, width, height } = DEVICES[device]!
    for (const [position, button] of this.buttons.entries())
      button.classList.toggle('selected', position === device)
    this.deviceCase.className = `simulator-device simulator-${type}`
    this.frame.node.style.width = width ? `${width}px` : '100%'
    this.frame.node.style.height = height ? `${height}px` : '100%'
    if (height) this.scrollTo(height)
  }

  /** The user chooses the device. */
  clickDevice(device: number): void {
    this.setDevice(device)
    this.sendDeviceToApp(device)
    document.cookie = `${COOKIE}=${device}; max-age=${COOKIE_SECONDS}; path=/; samesite=strict`
  }

  getSelectedDevice(): number {
    const selected = [...this.buttons].findIndex((button) => button.classList.contains('selected'))
    return Math.max(selected, 0)
  }

  sendDeviceToApp(device = this.getSelectedDevice()): void {
    const target = this.frame.client?.mainFrame.device as SimulatedDevice | undefined
    if (!target) return
    const [devicetype = '', orientation = ''] =
      device === DESKTOP ? ['none'] : DEVICES[device]!.type.split('-')
    Object.assign(target.viewportParams, { devicetype, orientation })
    target.sendViewport(devicetype, orientation, device !== DESKTOP)
  }

  /** Somebody else has changed the app's device. */
  takeFromApp(type: string): void {
    this.setDevice(type === 'none' ? DESKTOP : indexOf(type))
  }

  /** A physical device shows the same session, and decides. */
  disable(): void {
    for (const button of this.buttons) button.disabled = true
  }

  private scrollTo(height: number): void {
    const area = this.deviceCase.parentElement!
    const { clientHeight, scrollHeight } = area
    if (scrollHeight <= clientHeight) return
    const top = this.frame.node.getBoundingClientRect().top - area.getBoundingClientRect().top
    area.scrollTop = height > clientHeight ? area.scrollTop + top - MARGIN : (scrollHeight - clientHeight) / 2
  }
}

/** The renderer's device object, as far as it serves the preview. */
interface SimulatedDevice {
  readonly viewportParams: { devicetype?: string; orientation?: string }
  sendViewport(type: string, orientation: string, isMobile: boolean): void
}

function indexOf(type: string): number {
  return Math.max(
    DEVICES.findLastIndex((device) => device.type === type),
    0,
  )
}
