// The text commands of database_words.h that write BLOBs from files and read BLOBs into files.
//
//     words.run("put_blob SAMPLES picture 4096 plug.png (3)").outcome;        // "OK"
//     words.run("get_blob SAMPLES picture 0 copy.png where id = 3").outcome;  // "OK, 70000 bytes"
//
// With the block size 0, the request or its answer contains all bytes. ROW selects the row. It is one of: ROWS, with the row's
// key values; "key" (VALUE), for a table with one key column; [VALUES] "where" CONDITION.
//
//     put_blob TABLE|HANDLE COLUMN BLOCK-SIZE FILE|NULL ROW
//     get_blob TABLE|HANDLE COLUMN BLOCK-SIZE FILE ROW
//     abort_put_blob TABLE|HANDLE COLUMN BLOCK-SIZE ROW         aborts after two blocks
//     abort_get_blob TABLE|HANDLE COLUMN BLOCK-SIZE ROW         aborts after one
//     read_slowly BYTES-PER-SECOND                              0: no limit
//
//     make_file FILE SIZE                   compare FILE FILE   "equal" or "different"
#pragma once

#include <span>
#include <string>

#include "tests/kernel/words/word_names.h"

namespace stand_in {

// Makes the request of get_blob without sending it. `words` are: TABLE|HANDLE COLUMN BLOCK-SIZE ROW
m::db::CDB_BLOB_CTRLMSG blob_request(const Names& names, std::string words);

std::span<const DatabaseWord> blob_words();

} // namespace stand_in
