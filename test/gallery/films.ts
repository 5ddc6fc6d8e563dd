/*
 * Plays a muted film with its own controls beside page buttons, and keeps the button label and
 * status text in step with the player.
 */
import { button, screenOf, text } from '../../runtime'
import { video } from '../../runtime/view/sets/media'
import { resMap } from '../../app/resMap'
import { samplePage } from './sample'

export class Films extends screenOf('Films', {
  page: samplePage('Film', {
    film: video({
      title: 'Una pizza si avvicina',
      src: '/films/pizza.webm',
      poster: resMap.get('pizzeria')!,
      controls: true,
      muted: true,
      style: { width: '100%' },
    }),
    play: button({ label: 'Avvia' }),
    again: button({ label: 'Dall’inizio', outline: true }),
    state: text({ text: 'Fermo' }),
  }),
}) {
  override onBuild(): void {
    const { again, film: shown, play, state } = this.page.samples
    // Reads the player's state instead of keeping a copy, so a start or stop from the film's own
    // controls is shown correctly too.
    const show = (): void => {
      play.label = shown.playing ? 'Ferma' : 'Avvia'
      state.innerText = shown.playing ? 'In corso' : 'Fermo'
    }
    play.onClick = () => {
      shown.playing = !shown.playing
      show()
    }
    again.onClick = () => (shown.seekTime = 0)
    shown.onPlayingChange = show
    // Rounds to whole seconds: 12.6 gives 'Da 13 secondi'.
    shown.onSeek = ({ seekTime }) => (state.innerText = `Da ${Math.round(seekTime)} secondi`)
  }
}
