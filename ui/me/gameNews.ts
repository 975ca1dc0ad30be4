import { readJson } from '#shared/network/readJson'
import { GAME_NEWS } from '#shared/network/services'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { CachedFetch } from '../shell/cache/fetchCache.ts'

interface NewsItem {
  title: string
  category?: string
  date: string
  description: string
  /** URL of the article's picture. */
  image?: string
  link?: string
}

/** File with the news about all games of Minecraft's publisher. */
interface NewsFeed {
  version: number
  entries: {
    title: string
    /** Name of the game that the article is about. */
    category: string
    tag?: string
    date: string
    text: string
    newsPageImage?: { url: string }
    readMoreLink: string
  }[]
}

/** News about the game, newest first. */
export const gameNews: CachedFetch<NewsItem[]> = {
  key: '/news',
  async fetcher(signal) {
    const url = `${GAME_NEWS}/v2/news.json`
    return readNews(await readJson(await fetch(url, { signal }), url))
  },
}

export function readNews({ version, entries }: NewsFeed): NewsItem[] {
  // Another version of the format may have other fields.
  if (version !== 1) return []
  return entries
    .filter(({ category }) => category === 'Minecraft: Java Edition')
    .map(({ title, tag, date, text, newsPageImage, readMoreLink }) => ({
      title,
      category: tag,
      date,
      description: text,
      image: newsPageImage && tryParseUrl(newsPageImage.url, GAME_NEWS)?.href,
      link: isHttpUrl(readMoreLink) ? readMoreLink : undefined,
    }))
    .toSorted((one, other) => Date.parse(other.date) - Date.parse(one.date))
}
