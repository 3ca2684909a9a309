"""Sheets of vehicles without the empty room round each picture: less to load, less to keep."""

import numpy as np

EDGE = 2  # px kept round a picture, so that smaller copies of the sheet do not mix neighbours
SEEN = 2 / 255  # opacity


def cut_out(sheet, cell, columns, count):
    """Pictures of a sheet in even cells, each with the place in its cell where it began."""
    width, height = cell
    for index in range(count):
        row, column = divmod(index, columns)
        picture = sheet[row * height : (row + 1) * height, column * width : (column + 1) * width]
        seen = picture[..., 3] > SEEN
        rows, across = np.flatnonzero(seen.any(1)), np.flatnonzero(seen.any(0))
        top, left = max(rows[0] - EDGE, 0), max(across[0] - EDGE, 0)
        yield picture[top : rows[-1] + EDGE + 1, left : across[-1] + EDGE + 1], (left, top)


def pack(sheet, cell, pivot, columns, count, width=1024):
    """The sheet packed in rows, and [x, y, w, h, pivot x, pivot y] of each picture."""
    pictures = list(cut_out(sheet, cell, columns, count))
    frames, placed = [None] * count, []
    x = y = row_height = 0
    for index in sorted(range(count), key=lambda i: -pictures[i][0].shape[0]):
        picture, (left, top) = pictures[index]
        high, wide = picture.shape[:2]
        if x + wide > width:
            x, y, row_height = 0, y + row_height, 0
        frames[index] = [x, y, wide, high, pivot[0] - left, pivot[1] - top]
        placed.append((picture, x, y))
        x, row_height = x + wide, max(row_height, high)
    packed = np.zeros((y + row_height, width, 4), sheet.dtype)
    for picture, x, y in placed:
        packed[y : y + picture.shape[0], x : x + picture.shape[1]] = picture
    return packed, [[int(n) for n in frame] for frame in frames]


def crop_cells(sheet, cell, pivot, columns, count):
    """The same sheet in the smallest even cells that hold every picture; cell and pivot then."""
    width, height = cell
    corners = [
        (left, top, left + picture.shape[1], top + picture.shape[0])
        for picture, (left, top) in cut_out(sheet, cell, columns, count)
    ]
    left, top = (min(corner[i] for corner in corners) for i in (0, 1))
    right, bottom = (max(corner[i] for corner in corners) for i in (2, 3))
    grid = sheet.reshape(sheet.shape[0] // height, height, columns, width, 4)
    cropped = grid[:, top:bottom, :, left:right]
    size = int(right - left), int(bottom - top)
    sheet = cropped.reshape(grid.shape[0] * size[1], columns * size[0], 4)
    return sheet, size, (int(pivot[0] - left), int(pivot[1] - top))
