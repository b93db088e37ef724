/*
 * Checks what happens to blocks and folder records when a folder is completed, dissolved, emptied
 * down to one app or renamed. A folder lives in two places, as a block on the grid and as a record
 * with its items, and both must change together. The cases therefore compare the records as well
 * as the cells.
 */
import { expect, test } from 'vitest'
import type { FolderItem, LauncherBlock } from '../records.ts'
import { completeFolders, dissolveFolder, type Layout, renameFolder, takeOutOfFolder } from './folders.ts'
import type { Rows } from './grid.ts'

const rows: Rows = { rowsFirst: 5, rowsLater: 6 }
const game: FolderItem = { appKey: 'game:7', route: '/game/7', label: '蛇', icon: '🐍', bg: '#fff' }

const app = (appKey: string, gridIndex: number, page = 2): LauncherBlock => ({
  id: `app:${appKey}`,
  type: 'app',
  appKey,
  page,
  gridIndex,
})
/**
 * Cell 18 is the last but one of page 2, so a third item put back from there must run over to page
 * 3.
 */
const layoutWith = (items: FolderItem[], ...blocks: LauncherBlock[]): Layout => ({
  blocks: [...blocks, { id: 'folder:1', type: 'folder', page: 2, gridIndex: 18 }],
  folders: [{ id: 'folder:1', name: '常用', items }],
})
const placesOf = ({ blocks }: Layout) =>
  Object.fromEntries(blocks.map(({ id, page, gridIndex }) => [id, [page, gridIndex]]))

test('a folder from the native home screen can be dissolved like any other', () => {
  const made: LauncherBlock = {
    id: 'folder:2',
    type: 'folder',
    page: 2,
    gridIndex: 4,
    name: '手机',
    folderItems: ['album', 'story'],
  }
  const folders = completeFolders([made], [])
  expect(folders).toEqual([{ id: 'folder:2', name: '手机', items: ['album'] }])
  // Dissolving reads the items from the record, not from the block, so without `completeFolders`
  // the layout would come back unchanged.
  expect(placesOf(dissolveFolder({ blocks: [made], folders }, made.id, rows))).toEqual({
    'app:album': [2, 4],
  })
})

test('a dissolved folder puts its apps back from its own cell on, over the end of the page', () => {
  const layout = layoutWith(['album', game, 'life'], app('listen', 0, 3), app('life', 5))
  // The third item, life, wants cell 18 + 2 = 20, which is cell 0 of page 3; listen is there, so
  // it takes 1.
  const after = dissolveFolder(layout, 'folder:1', rows)
  expect(after.folders).toEqual([])
  expect(placesOf(after)).toEqual({
    'app:album': [2, 18],
    'game:7': [2, 19],
    'app:life': [3, 1], // A restored icon of the same app moves instead of standing twice
    'app:listen': [3, 0],
  })
  expect(after.blocks.find(({ id }) => id === 'game:7')).toMatchObject({ route: '/game/7', icon: '🐍' })
})

test('dragging out the second-last app replaces the folder with the last one', () => {
  const layout = layoutWith(['album', 'life'], app('wallet', 0))
  // Album pushes wallet from 0 to 1, and life then takes the first free cell, 2, not the folder's.
  const after = takeOutOfFolder(layout, 'folder:1', 'album', { page: 2, gridIndex: 0 }, rows)
  expect(after.folders).toEqual([])
  expect(placesOf(after)).toEqual({ 'app:album': [2, 0], 'app:wallet': [2, 1], 'app:life': [2, 2] })
})

test('a folder of three keeps two, and its name is never blank', () => {
  const layout = layoutWith(['album', game, 'life'])
  // The game is matched by its key, and with two items left the folder keeps its cell.
  const after = takeOutOfFolder(layout, 'folder:1', game, { page: 3, gridIndex: 4 }, rows)
  expect(after.folders[0]?.items).toEqual(['album', 'life'])
  expect(placesOf(after)).toEqual({ 'folder:1': [2, 18], 'game:7': [3, 4] })
  expect(renameFolder(layout, 'folder:1', '  ').folders[0]?.name).toBe('文件夹')
})
