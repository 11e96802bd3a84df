// The words of database_words.h for BLOBs, which come from files and go to files.
//
//     words.run("put_blob SAMPLES picture 4096 plug.png (3)").outcome;        // "OK"
//     words.run("get_blob SAMPLES picture 0 copy.png where id = 3").outcome;  // "OK, 70000 bytes"
//
// With the block size 0 the bytes are inside the request and its answer. ROW is ROWS, "key" (VALUE) for the value of the only
// key, or [VALUES] "where" CONDITION.
//
//     put_blob TABLE|HANDLE COLUMN BLOCK-SIZE FILE|NULL ROW
//     get_blob TABLE|HANDLE COLUMN BLOCK-SIZE FILE ROW
//     abort_put_blob TABLE|HANDLE COLUMN BLOCK-SIZE ROW         after two blocks
//     abort_get_blob TABLE|HANDLE COLUMN BLOCK-SIZE ROW         after one
//     read_slowly BYTES-A-SECOND                                0: as fast as they come
//
//     make_file FILE SIZE                   compare FILE FILE   "equal" or "different"
#pragma once

#include <span>
#include <string>

#include "tests/kernel/words/word_names.h"

namespace stand_in {

// A read, for tests that go their own way: TABLE|HANDLE COLUMN BLOCK-SIZE ROW
m::db::CDB_BLOB_CTRLMSG blob_request(const Names& names, std::string words);

std::span<const DatabaseWord> blob_words();

} // namespace stand_in
