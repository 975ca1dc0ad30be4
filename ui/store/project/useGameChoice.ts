import { useContextMenu } from '../../shell/menus/useContextMenu.ts'

export interface StoreGame {
  path: string
  name: string
}

/** Returns a function that runs an action for an instance. If there are several instances, the user first chooses one in a menu at the button. */
export function useGameChoice<Game extends StoreGame>(describe: (game: Game) => string = ({ name }) => name) {
  const { open } = useContextMenu()

  return function choose({ currentTarget }: MouseEvent, games: Game[], act: (path: string) => void) {
    if (games.length === 1) return act(games[0].path)
    const { left, bottom } = (currentTarget as Element).getBoundingClientRect()
    const isAlone = ({ name }: Game) => games.filter((game) => game.name === name).length === 1
    open(
      left,
      bottom,
      games.map((game) => ({
        text: isAlone(game) ? describe(game) : `${describe(game)} ${game.path}`,
        onClick: () => act(game.path),
      })),
    )
  }
}
